// The browser asks only once for the page's style and its program. When one of them is lost on the
// way, the page comes anew as soon as there is a line. What an extension or a virus scanner has put
// into it may be lost each time.
const cameAnew = window.name.startsWith('anew ');  // that outlives the page
const itsName = window.name = window.name.slice(cameAnew ? 5 : 0);
window.addEventListener('error', function (event) {
  const ours = 'script[src^=kept], [rel=stylesheet][href^=kept]';
  if (!event.target.matches?.(ours)) return;  // or an error of the game's own
  // Where they are refused again although there is a line, coming anew each time at once would use
  // up a phone's data.
  let times = cameAnew ? 15 : 2;
  const comeAnew = () => { window.name = 'anew ' + itsName; location.reload(); };
  const wait = () => setTimeout(ask, 2000);
  const ask = () => fetch('').then(page => page.ok && !--times ? comeAnew() : wait(),
    () => { times = 1; wait(); });
  ask();
}, true);
