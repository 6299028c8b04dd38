import { h } from '../../core/base/element';
import { blockCard, row } from '../../core/ui/block';
import { sheet } from '../../core/ui/sheet';
import { NEWS } from './notes';

export const openNews = (): void =>
  void sheet(
    `What’s new in Zarn ${NEWS.release}`,
    blockCard(NEWS.notes.map(([title, text]) => row(h('b', null, title), h('p', { class: 'muted' }, text)))),
  );
