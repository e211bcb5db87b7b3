// The browser asks only once for the page's style and its program. When one of them is lost on the
// way, the page comes anew as soon as there is a line. What an extension or a virus scanner has put
// into it may be lost each time.
window.addEventListener('error', function (event) {
  const ours = 'script[src^=kept], [rel=stylesheet][href^=kept]';
  if (!event.target.matches?.(ours)) return;  // or an error of the game's own
  const wait = () => setTimeout(ask, 2000);
  const ask = () => fetch('').then(page => page.ok ? location.reload() : wait(), wait);
  // Where they are refused each time, coming anew at once would use up a phone's data.
  const isReloaded = performance.getEntriesByType('navigation')[0]?.type == 'reload';
  setTimeout(ask, isReloaded ? 30000 : 2000);
}, true);
