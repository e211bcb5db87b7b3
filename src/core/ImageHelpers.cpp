/*
 * Builds the address of a user's large Facebook picture without requesting it.
 */
#include "core/ImageHelpers.h"

std::string ImageHelpers::FacebookProfilePic(const std::string& facebookUserId) {
  return "https://graph.facebook.com/" + facebookUserId + "/picture?type=large";
}
