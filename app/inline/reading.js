// The pages to read have no app that applies the text size and the contrast.
try {
  const { text = 'normal', contrast = 'normal' } = JSON.parse(localStorage.getItem('huvo-prefs') || '{}');
  Object.assign(document.documentElement.dataset, { text, contrast });
} catch {
  // Then they stay as the browser has them.
}
