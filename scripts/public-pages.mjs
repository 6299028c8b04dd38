// Public pages open a shared link for someone who doesn't use the app. They must stay small and touch no stored data.

/** The HTML files in app/ that are public pages. They get a stricter security policy, the check below and a size figure. */
export const PUBLIC_PAGES = ['invoice.html', 'crew.html', 'shared.html'];

/** Of core, public pages may load only core/base and the build settings. */
const FORBIDDEN = /\/app\/core\/(?!base\/|settings\.ts)/;

/**
 * Fails the build if a public page can load the store or the UI kit, also lazily. It checks the finished chunks, because
 * the bundler can put a module into a shared chunk that the page never imports.
 * @returns {import('vite').Plugin}
 */
export const publicPagesLoadNoStore = () => ({
  name: 'public-pages-load-no-store',
  generateBundle(_, bundle) {
    const chunks = Object.values(bundle).filter(file => file.type === 'chunk');
    for (const page of PUBLIC_PAGES) {
      const reached = new Set(chunks.filter(chunk => chunk.facadeModuleId?.endsWith(`/${page}`)));
      // A Set's iterator also visits what is added on the way.
      for (const chunk of reached) {
        const forbidden = chunk.moduleIds.find(id => FORBIDDEN.test(id));
        if (forbidden) this.error(`${page} is a public page and must not load ${forbidden}`);
        const imported = [...chunk.imports, ...chunk.dynamicImports];
        for (const other of chunks) if (imported.includes(other.fileName)) reached.add(other);
      }
    }
  },
});
