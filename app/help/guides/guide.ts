/** A guide: one read about a whole job, which ends with two ways to try it. */
import { h, nodes, type Child } from '../../core/base/element';
import { sheet, sheetFoot, type Sheet } from '../../core/ui/sheet';
import './guide.css';

export type GuideSection = readonly [heading: string, ...paragraphs: string[]];

interface Guide {
  title: string;
  intro: string;
  sections: readonly GuideSection[];
  /** Makes the buttons that end it. */
  waysOn: (guide: Sheet) => Child[];
}

export function openGuide({ title, intro, sections, waysOn }: Guide): void {
  const foot = sheetFoot();
  const guide = sheet(title, [
    h('p', { class: 'muted small' }, intro),
    sections.map(([heading, ...paragraphs]) =>
      h(
        'section',
        { class: 'guide-section' },
        h('h3', null, heading),
        paragraphs.map(text => h('p', null, text)),
      ),
    ),
    foot,
  ]);
  foot.append(...nodes(waysOn(guide)));
}
