#include "backend/wire/HomeNetwork.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>

#include <climits>
#include <fstream>
#include <map>
#include <sstream>
#include <string>

namespace backend {
// The metric of each network interface that leads to the world: the lowest is used first.
static std::map<std::string, int> defaultRoutes() {
  std::map<std::string, int> metrics;
  std::ifstream routes("/proc/net/route");  // "wlan0 00000000 0101A8C0 0003 0 0 600 00000000 ..."
  for (std::string line; std::getline(routes, line);) {
    std::istringstream columns(line);
    std::string interface, to, gateway, flags, references, uses, mask;
    int metric = 0;
    columns >> interface >> to >> gateway >> flags >> references >> uses >> metric >> mask;
    if (to == "00000000" && mask == to) metrics.emplace(interface, metric);
  }
  return metrics;
}

// The home network is the one that leads to the world. Docker's and a second one do not, and a VPN
// is a line between two ends only.
std::optional<boost::asio::ip::address_v4> homeAddress() {
  std::optional<boost::asio::ip::address_v4> found;
  const std::map<std::string, int> metrics = defaultRoutes();
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return found;
  int lowest = INT_MAX;
  for (const ifaddrs* each = all; each; each = each->ifa_next) {
    if (!each->ifa_addr || each->ifa_addr->sa_family != AF_INET) continue;
    const auto* socketAddress = reinterpret_cast<const sockaddr_in*>(each->ifa_addr);
    const uint32_t address = ntohl(socketAddress->sin_addr.s_addr);
    const bool isPrivate = address >> 24 == 10 || address >> 20 == 0xAC1 || address >> 16 == 0xC0A8;
    const auto route = metrics.find(each->ifa_name);
    if (!isPrivate || each->ifa_flags & IFF_POINTOPOINT || route == metrics.end()) continue;
    if (route->second >= lowest) continue;
    lowest = route->second;
    found.emplace(address);
  }
  freeifaddrs(all);
  return found;
}
}  // namespace backend
