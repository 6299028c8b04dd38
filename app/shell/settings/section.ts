/** The Settings section: one page of folds, which hosts the panels of every part of the app. */
import { h } from '../../core/base/element';
import type { Section } from '../../core/ui/section';
import type { SettingsTitle } from '../../core/ui/settings-section';
import { panelsOf } from './panels';
import './settings.css';

interface Group {
  title: string;
  sections: SettingsTitle[];
}

const GROUPS: Group[] = [
  { title: 'General', sections: ['Profile', 'Display & accessibility', 'About Zarn'] },
  {
    title: 'Work & billing',
    sections: ['Quotes & invoices', 'Hours & breaks', 'Project templates', 'Workflow templates'],
  },
];

const UNGROUPED: SettingsTitle[] = [
  'Storage, sync & backups',
  'Security',
  'Calendar & email',
  'Field tool defaults',
  'Install',
];

/** The titles of the folds that are open. */
let open = new Set(GROUPS.map(({ title }) => title));

function render(page: HTMLElement): () => void {
  const ends: (() => void)[] = [];

  const section = (title: SettingsTitle): HTMLElement | null => {
    const panels = panelsOf(title);
    if (!panels) return null;
    ends.push(panels.destroy);
    const state = h('span', { class: 'ss-status muted small' }, panels.state());
    // What is kept on this device alone changes without the page being drawn again.
    const tellState = (): void => void (state.textContent = panels.state());
    return h(
      'details',
      {
        class: 'settings-section fold',
        'data-s': title,
        open: open.has(title),
        onclick: tellState,
        onchange: tellState,
      },
      h('summary', null, h('span', { class: 'fold-words' }, h('b', { class: 'ss-title' }, title), state)),
      h('div', { class: 'ss-body fold-body' }, panels.content),
    );
  };

  page.append(
    h('div', { class: 'page-head' }, h('h1', null, 'Settings')),
    h(
      'div',
      { class: 'settings' },
      h(
        'div',
        { class: 'list' },
        GROUPS.map(({ title, sections }) =>
          h(
            'details',
            { class: 'settings-group twirl', 'data-s': title, open: open.has(title) },
            h('summary', null, h('h2', { class: 'ss-title' }, title)),
            h('div', { class: 'sg-body list' }, sections.map(section)),
          ),
        ),
      ),
      h('div', { class: 'list' }, UNGROUPED.map(section)),
    ),
  );

  return () => {
    // Read off the page, not kept as they open: a fold tells that it was opened only after it may have been drawn anew.
    const folds = page.querySelectorAll<HTMLDetailsElement>('details[data-s]');
    open = new Set([...folds].filter(fold => fold.open).map(fold => fold.dataset.s ?? ''));
    for (const end of ends) end();
  };
}

export const settings: Section = { id: 'settings', label: 'Settings', icon: '⚙️', render };
