#pragma once
#include "base/Digest.h"
#include "base/Random.h"
#include "base/Value.h"

// What every local way to pay hands over. The server believes each one once.
inline Map localReceipt() {
  return {{"Store", "fake"},
          {"TransactionID", "LOCAL::" + Digest::Md5(Random::Secure(16))},
          {"Payload", Map{{"this", "is a fake receipt"}}}};
}
