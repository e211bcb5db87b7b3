#pragma once
#include <boost/asio/ip/address_v4.hpp>
#include <optional>

namespace backend {
// This machine's address, as only its home network reaches it. None when it is in no such network.
std::optional<boost::asio::ip::address_v4> homeAddress();
}  // namespace backend
