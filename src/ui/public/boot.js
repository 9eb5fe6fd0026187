// Stands apart from the program's own files, so that it can say so when those do not arrive.
(() => {
  const STALLED_AFTER = 4000;
  const started = performance.now();
  const waiting = () => document.getElementById('__hbk_boot');

  const stalled = setTimeout(() => {
    clearInterval(poll);
    if (!waiting()) return;
    const seconds = Math.round((performance.now() - started) / 100) / 10;
    document.getElementById('root').innerHTML = `
      <div class="boot-screen"><div>
        <small>Tessaline — startup stalled</small>
        <h1>App didn't finish loading.</h1>
        <p>The interface drew nothing within ${seconds.toFixed(1)} seconds. This usually means that a part of the program did not
          arrive: a brief interruption, or a stale page. Your data is safe, and a reload retries.</p>
        <button id="__hbk_reload">Reload window</button>
        <button id="__hbk_hard_reload">Hard reload (clear cache)</button>
        <button id="__hbk_devtools">Open DevTools (F12)</button>
      </div></div>`;
    const press = (id, run) => document.getElementById(id).addEventListener('click', run);
    press('__hbk_reload', () => location.reload());
    press('__hbk_hard_reload', () => {
      sessionStorage.clear();
      location.reload();
    });
    press('__hbk_devtools', () => alert('Press F12 or Ctrl+Shift+I to open the developer tools.'));
  }, STALLED_AFTER);

  const poll = setInterval(() => {
    if (waiting()) return;
    clearInterval(poll);
    clearTimeout(stalled);
  }, 100);
})();
