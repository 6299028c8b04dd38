// Runs before the first paint, so that the first frame has the chosen colours. The app applies the other preferences.
try {
  const { palette = 'brass', scheme } = JSON.parse(localStorage.getItem('huvo-prefs') || '{}');
  const light = matchMedia('(prefers-color-scheme: light)').matches;
  const { dataset } = document.documentElement;
  dataset.palette = palette;
  dataset.scheme = scheme === 'light' || scheme === 'dark' ? scheme : light ? 'light' : 'dark';
} catch {
  // The stylesheet then follows the device by itself.
}
