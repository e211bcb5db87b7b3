// The browser asks only once for the page's style and its program. When one of them is lost on the
// way, the page comes anew as soon as there is a line. What an extension or a virus scanner has put
// into it may be lost each time.
window.addEventListener('error', function (event) {
  const ours = 'script[src^=kept], [rel=stylesheet][href^=kept]';
  if (!event.target.matches?.(ours)) return;  // or an error of the game's own
  // Where they are refused although there is a line, coming anew each time at once would use up a
  // phone's data.
  let times = performance.getEntriesByType('navigation')[0]?.type == 'reload' ? 15 : 2;
  const wait = () => setTimeout(ask, 2000);
  const ask = () => fetch('').then(page => page.ok && !--times ? location.reload() : wait(),
    () => { times = 1; wait(); });
  ask();
}, true);
