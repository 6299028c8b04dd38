/** A guide: one read about a whole job, which ends with two ways to try it. */
import { h } from '../../core/base/element';
import { buttonRow } from '../../core/ui/control-rows';
import { marksInText } from '../../core/ui/marks';
import { sheet, type Sheet } from '../../core/ui/sheet';
import './guide.css';

export type GuideSection = readonly [heading: string, ...paragraphs: string[]];

interface Guide {
  title: string;
  intro: string;
  sections: readonly GuideSection[];
  /** The buttons that end it. */
  waysOn: HTMLElement[];
}

export function openGuide({ title, intro, sections, waysOn }: Guide): Sheet {
  const text = h(
    'div',
    { class: 'guide', tabIndex: -1 },
    h('p', { class: 'muted small' }, intro),
    sections.map(([heading, ...paragraphs]) =>
      h(
        'section',
        null,
        h('h3', null, heading),
        paragraphs.map(text => h('p', null, marksInText(withIcons(text)))),
      ),
    ),
  );
  const guide = sheet(title, [text, buttonRow(...waysOn)]);
  // The keys that scroll act on what has the focus, and the first control is at the end.
  text.focus({ preventScroll: true });
  return guide;
}

/** Keeps a control's icon on the same line as its name. */
const withIcons = (text: string): string => text.replace(/([\p{So}+＋]\uFE0F?) /gu, '$1\u00A0');
