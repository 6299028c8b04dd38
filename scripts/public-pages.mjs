// Pages that must not read the database, because no lock guards them. They get a stricter security policy.

/**
 * Public pages open a shared link for someone who doesn't use the app. They must stay small and touch no stored data, so
 * of core they may load only core/base and the build settings.
 */
export const PUBLIC_PAGES = ['invoice.html', 'crew.html', 'shared.html'];
const NOT_PUBLIC = /\/app\/core\/(?!base\/|settings\.ts)/;

/**
 * The modules that each page must not load.
 * @type {Map<string, RegExp>}
 */
const FORBIDDEN = new Map([
  ...PUBLIC_PAGES.map(page => /** @type {const} */ ([page, NOT_PUBLIC])),
  ['prompter.html', /\/app\/core\/store\/database\.ts/],
]);

/** @param {string} page */
export const isRestricted = page => FORBIDDEN.has(page);

/**
 * Fails the build if one of these pages can load a module that is forbidden to it, also lazily. It checks the finished
 * chunks, because the bundler can put a module into a shared chunk that the page never imports.
 * @returns {import('vite').Plugin}
 */
export const restrictedPagesLoadNoStore = () => ({
  name: 'restricted-pages-load-no-store',
  generateBundle(_, bundle) {
    const chunks = Object.values(bundle).filter(file => file.type === 'chunk');
    for (const [page, modules] of FORBIDDEN) {
      const reached = new Set(chunks.filter(chunk => chunk.facadeModuleId?.endsWith(`/${page}`)));
      // A Set's iterator also visits what is added on the way.
      for (const chunk of reached) {
        const forbidden = chunk.moduleIds.find(id => modules.test(id));
        if (forbidden) this.error(`${page} must not load ${forbidden}`);
        const imported = [...chunk.imports, ...chunk.dynamicImports];
        for (const other of chunks) if (imported.includes(other.fileName)) reached.add(other);
      }
    }
  },
});
