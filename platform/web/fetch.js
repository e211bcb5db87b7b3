// For the game and for its helper. Browsers wait for minutes on a line that has died in silence;
// this gives it up when it has brought nothing for 20 seconds. `heard` is told how many bytes of the
// file have come; those of a refusal are none.
function fetchAlive(address, cache = 'default', heard = () => {}) {
  const line = new AbortController();
  let patience = 0, size = 0;
  const wait = function () {
    clearTimeout(patience);
    patience = setTimeout(() => line.abort(), 20000);
  };
  const follow = async function (found) {
    const pieces = found.clone().body.getReader();
    for (let piece = {}; !piece.done; piece = await pieces.read()) {
      wait();
      if (piece.value && found.ok) heard(size += piece.value.length);
    }
  };
  wait();
  const answer = fetch(address, { signal: line.signal, cache: cache });
  answer.then(follow)
    .catch(() => {})  // whoever reads the answer hears of it, too
    .then(() => clearTimeout(patience));
  return answer;
}
