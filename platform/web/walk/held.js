// A page whose address ends in "held" begins once the test has prepared it, or on a busy machine it
// might run ahead.
if (location.hash.endsWith('held')) {
  const start = Module.preRun, prepared = new Promise(done => Module.begin = done);
  Module.preRun = function () {
    start();
    addRunDependency('the test');
    prepared.then(function () {
      // It may be loaded again.
      history.replaceState(history.state, '', location.href.replace(/.held$/, ''));
      removeRunDependency('the test');
    });
  };
}
