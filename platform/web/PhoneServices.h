#pragma once

// What a page can really do on a phone, in place of the local versions that ask the player.
void usePhoneServices();
