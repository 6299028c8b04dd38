/** The Settings section: one page of folds, which hosts the panels of every part of the app. */
import { h, nodes, type Child } from '../../core/base/element';
import { button, keepFoldOpen } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { onUse } from '../../core/ui/load';
import type { Section } from '../../core/ui/section';
import type { SettingsTitle } from '../../core/ui/settings-section';
import { drawPanels } from './panels';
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
const OPEN = new Set(GROUPS.map(({ title }) => title));

/** Renders a fold that other code can find by its title, through `data-s`. */
const titled = (title: string, look: string, heading: Child, body: HTMLElement): HTMLDetailsElement =>
  keepFoldOpen(
    h('details', { class: look, 'data-s': title }, h('summary', null, heading), body),
    OPEN,
    title,
  );

/** @param level the heading level, which is one deeper inside a group */
function section(title: SettingsTitle, ends: (() => void)[], level: 2 | 3): HTMLElement | null {
  const panels = drawPanels(title);
  if (!panels) return null;
  ends.push(panels.destroy);
  const state = h('span', { class: 'ss-status muted small' }, facts(panels.state()));
  const fold = titled(
    title,
    'settings-section fold',
    h(
      'span',
      { class: 'fold-words' },
      h('b', { class: 'ss-title', role: 'heading', 'aria-level': level }, title),
      state,
    ),
    h('div', { class: 'ss-body fold-body' }, panels.content),
  );
  const showState = (): void => {
    if (state.textContent !== panels.state()) state.replaceChildren(...nodes(facts(panels.state())));
  };
  // Device preferences don't trigger a re-render, so update the status text here.
  for (const change of ['click', 'change']) fold.addEventListener(change, showState);
  return fold;
}

const report = onUse('the problem report', () => import('../../help/report/report'));

const feedbackCard = (): HTMLElement =>
  h(
    'div',
    { class: 'feedback-card' },
    button('🐞 Report a problem or idea', async () => (await report())?.openFeedback(), 'feedback-btn', {
      'data-fk': 'feedback',
    }),
  );

function render(page: HTMLElement): () => void {
  const ends: (() => void)[] = [];
  const sections = (titles: SettingsTitle[], level: 2 | 3): Child =>
    titles.map(title => section(title, ends, level));
  page.append(
    h('div', { class: 'page-head' }, h('h1', null, 'Settings')),
    feedbackCard(),
    h(
      'div',
      { class: 'settings' },
      h(
        'div',
        { class: 'list' },
        GROUPS.map(group =>
          titled(
            group.title,
            'settings-group twirl',
            h('h2', { class: 'ss-title' }, group.title),
            h('div', { class: 'sg-body list' }, sections(group.sections, 3)),
          ),
        ),
      ),
      h('div', { class: 'list' }, sections(UNGROUPED, 2)),
    ),
  );
  return () => {
    for (const end of ends) end();
  };
}

export const settings: Section = { id: 'settings', label: 'Settings', icon: '⚙️', render };
