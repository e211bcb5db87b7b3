// Who reads another language goes on to the page in it.
const other = document.querySelector(`link[hreflang="${navigator.language.slice(0, 2)}"]`);
if (other) location.replace(other.href + location.search);

// What the address tells, and a way into the game where this server offers it to browsers.
const query = new URLSearchParams(location.search);
function fill(id, text) {
  const place = document.getElementById(id);
  if (place && text) place.textContent = text;
}
for (const name of ["title", "description"]) fill(name, query.get(name));
const host = Number(query.get("ref"));
if (host) fill("link", `${location.origin}${location.pathname}?ref=${host}`);

fetch("/manifest.json").then(answer => {
  const play = document.getElementById("play");
  if (!answer.ok || !play) return;
  play.hidden = false;
  play.href = "/" + (host ? `?ref=${host}` : "");
});
