/*
 * Shows the release notes in a sheet, with one row for each title and text pair, in the order of
 * `RELEASE_NOTES`.
 */
import { h } from '../../core/base/element';
import { blockCard, row } from '../../core/ui/block';
import { sheet } from '../../core/ui/sheet';
import { RELEASE_NOTES } from './notes';

export const openReleaseNotes = (): void =>
  void sheet(
    `What’s new in Zarn ${RELEASE_NOTES.release}`,
    blockCard(
      RELEASE_NOTES.notes.map(([title, text]) => row(h('b', null, title), h('p', { class: 'muted' }, text))),
    ),
  );
