// A page whose address ends in "held" begins once the test has prepared it, or on a busy machine it
// might run ahead.
if (location.hash.endsWith('held')) {
  history.replaceState(null, '', location.href.replace(/.held$/, ''));  // it may be loaded again
  const start = Module.preRun, prepared = new Promise(done => Module.begin = done);
  Module.preRun = function () {
    start();
    addRunDependency('the test');
    prepared.then(() => removeRunDependency('the test'));
  };
}
