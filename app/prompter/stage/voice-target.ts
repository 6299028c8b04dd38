/** Where voice-follow brings the text: to the word that was heard last. */
import type { ScriptColumn, ScriptPlace } from './column';

export interface VoiceTarget {
  /** The position to move to, or null if nothing was heard since the user last moved the text. */
  position(): number | null;
  /** Sets the place of the last word that was heard. */
  setPlace(place: ScriptPlace): void;
  /** Works out the position again after the lines have moved. */
  update(): void;
  forget(): void;
  /** Whether the last word of the script was heard. The text then stops one row short of the script's end. */
  heardAll(): boolean;
}

export function voiceTarget(column: ScriptColumn): VoiceTarget {
  let heard: ScriptPlace | null = null;
  let position: number | null = null;

  /** Aims at the word's row, but never above its line. */
  function update(): void {
    const top = heard && column.positionOf({ ...heard, through: 0 });
    const word = heard && column.positionOf(heard);
    if (typeof top === 'number' && typeof word === 'number')
      position = column.clamp(Math.max(top, word - column.layout.row));
  }

  return {
    position: () => position,
    update,
    setPlace(place) {
      heard = place;
      update();
    },
    forget: () => void (heard = position = null),
    heardAll: () => heard?.through === 1 && column.indexOf(heard.id) === column.lastSpoken(),
  };
}
