// The browser asks only once for the page's style and its program. When one of them is lost on the
// way, the page comes anew as soon as there is a line.
window.addEventListener('error', function (event) {
  if (!event.target.matches?.('script, [rel=stylesheet]')) return;  // but an error of the game's own
  const wait = () => setTimeout(ask, 2000);
  const ask = () => fetch('').then(page => page.ok ? location.reload() : wait(), wait);
  wait();
}, true);
