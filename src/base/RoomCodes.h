#pragma once

// The numbers in which the room service and its clients speak.

struct RoomOperation {
  enum : int {
    JoinRandom = 225,  // when it has found a room, the answer to Join follows
    Join = 226,        // also a rejoin
    Create = 227,
    JoinLobby = 229,
    Authenticate = 230,
    SetProperties = 252,
    RaiseEvent = 253,
    Leave = 254,
  };
};

struct RoomReturn {
  enum : int {
    Ok = 0,
    FirstRefusal = 32001,
    Full = 32101,
    Closed = 32102,
    NameTaken = 32103,
    NotAMember = 32104,
    BadRequest = 32105,
    NoMatch = 32106,
    LoginRefused = 32107,
    NoAnswer = 32108,  // made by the client: the line broke, or stayed silent for too long
    Overloaded = 32109,
    RoomGone = 32758,
    RoomLost = 32759,  // by the server, in the middle of a match: that match counts for nobody
  };
};

// The events of the service itself. Codes below First belong to the members.
struct RoomNotice {
  enum : int { First = 200, MemberLeft = 254, MemberJoined = 255 };
};
