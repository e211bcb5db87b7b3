/*
 * Keeps the overrides of design tables and templates in step with the player's bucket: AfterGetMe
 * compares the player's test and bucket with those in force, and a difference in either leads to
 * AddNewOverrides.
 */
#include "core/assets/BucketTesting.h"

#include "core/assets/FactoryHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"

void BucketTesting::AfterGetMe() {
  if (!Game::Me) return;
  if (Game::Me->valInt("bucket_id") != CurrentBucket ||
      Game::Me->valInt("bucket_test") != CurrentTest)
    AddNewOverrides();
}

void BucketTesting::AddNewOverrides() {
  CurrentTest = Game::Me->personal()->getInt("bucket_test");
  CurrentBucket = Game::Me->personal()->getInt("bucket_id");
  auto bucket =
      CurrentTest != 0 ? TypeSelect::Select("bucket_test_buckets", *CurrentBucket) : nullptr;
  TypeSelect::SetOverrides(bucket ? bucket->getJson("type_overrides") : Value());
  // Without a bucket this passes an empty value, which removes the template changes of the one
  // before.
  FactoryHelpers::SetTemplateOverrides(bucket ? bucket->getJson("template_overrides") : Value());
}

int BucketTesting::MyBucket(int bucketTestId) {
  auto personal = Game::Me->personal();
  return personal->getInt("bucket_test") == bucketTestId ? personal->getInt("bucket_id") : -1;
}
