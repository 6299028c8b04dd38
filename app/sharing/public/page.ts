/** Shared by `crew.html` and `shared.html`: reads the URL fragment, and renders the top bar and the error card. */
import { h, nodes, type Child } from '../../core/base/element';
import { SharedError } from '../documents/errors';
import { addHref, PUBLIC_PAGES, readShared, type SharedDocument } from '../documents/read';

type Kind = SharedDocument['kind'];

export interface PageView {
  /** The window's title. */
  title: string;
  bar: Child;
  paper: HTMLElement;
}

interface PublicPage<Shown extends Kind> {
  /** The kinds of document that this page shows. A link of another kind is redirected to the page for that kind. */
  kinds: Shown[];
  render: (doc: Extract<SharedDocument, { kind: Shown }>) => PageView;
  /** Returns the heading and the sentences of the error card. */
  explain: (error: SharedError) => [heading: string, ...sentences: string[]];
}

export async function openPage<Shown extends Kind>(view: PublicPage<Shown>): Promise<void> {
  // Opening another link in the same tab changes only the fragment, which doesn't load the page again.
  addEventListener('hashchange', () => location.reload());
  try {
    await showDocument(view);
  } catch (error) {
    // Any other error most likely comes from an old browser, which lacks a function. Log it, because it can be a bug.
    if (!(error instanceof SharedError)) console.error(error);
    const known = error instanceof SharedError ? error : new SharedError('old');
    if (known.code === 'doc') redirect('invoice.html');
    else showError(...view.explain(known));
  }
}

async function showDocument<Shown extends Kind>({ kinds, render }: PublicPage<Shown>): Promise<void> {
  const isShown = (doc: SharedDocument): doc is Parameters<typeof render>[0] =>
    kinds.some(kind => kind === doc.kind);
  const doc = await readShared(location.hash);
  if (!isShown(doc)) return redirect(PUBLIC_PAGES[doc.kind]);
  const { title, bar, paper } = render(doc);
  document.title = title;
  fill('bar', bar);
  fill('doc', paper);
}

/** Renders the top bar's heading, which names the document and its sender. */
export const who = (title: string, subtitle: string): HTMLElement =>
  h('div', { class: 'who' }, h('b', null, title), subtitle && h('small', null, subtitle));

/**
 * Renders the top bar's buttons, starting with "Add to my Zarn".
 * @param list The name of the app's list that the content would be added to.
 */
export const actions = (list: string, ...buttons: HTMLElement[]): HTMLElement =>
  h(
    'div',
    { class: 'acts' },
    h(
      'a',
      {
        class: 'btn primary',
        href: addHref(location.hash),
        title: `Opens Zarn and shows what would be added to your ${list}, before anything is`,
      },
      h('span', null, h('span', { class: 'plus' }, '＋'), ' Add to my Zarn'),
    ),
    buttons,
  );

export const button = (label: string, onclick: () => unknown): HTMLElement =>
  h('button', { type: 'button', class: 'btn', onclick }, label);

/**
 * Renders the hint for users of an installed app, because "Add to my Zarn" can only open the app in this browser.
 * @param section The app's section that has "Add from a link" for this kind of link.
 */
export function elsewhere(section: string): HTMLElement {
  const status = h('span', { role: 'status' });
  const copy = async (): Promise<void> => {
    try {
      await navigator.clipboard.writeText(location.href);
      status.textContent = 'Link copied.';
    } catch {
      status.textContent = 'Could not copy it here: copy this page’s address from the address bar instead.';
    }
  };
  return h(
    'p',
    { class: 'elsewhere' },
    `Add to my Zarn opens Zarn in this browser. A Zarn on an iPhone’s Home Screen, the iPhone app and the desktop app are each a separate copy: for one of those, copy this link and use Add from a link on its ${section} page. `,
    h('button', { type: 'button', onclick: copy }, 'Copy link'),
    ' ',
    status,
  );
}

const fill = (id: string, content: Child): void =>
  document.getElementById(id)?.replaceChildren(...nodes(content));

/** Replaces the history entry, so that Back doesn't return to a page that redirects again. */
const redirect = (page: string): void => location.replace(page + location.hash);

const showError = (heading: string, ...sentences: string[]): void =>
  fill(
    'doc',
    h(
      'div',
      { class: 'msg', role: 'alert' },
      h('h1', null, heading),
      sentences.map(sentence => h('p', null, sentence)),
    ),
  );
