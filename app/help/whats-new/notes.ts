/**
 * What the last large update brought. Write these anew with the next one: they open by themselves on devices that last saw
 * an older `release`.
 */
export const RELEASE_NOTES = {
  release: '1.5',
  notes: [
    [
      '🧭 A walkthrough of every page',
      'Open the menu and tap “Tutorial for this page”. In a form or a panel, tap the ? at its top.',
    ],
    [
      '🎓 Two courses to practise on',
      'Quotes and invoices, and timecode notes, from start to finish. Each works on a practice job or log of its own, so your data stays as it is.',
    ],
    [
      '📖 Two guides to read',
      'The same two subjects, each in five minutes. 📖 Guide in TC Notes opens one of them, and a booking without a quote offers the other.',
    ],
    [
      '🐞 Report a problem',
      'The button at the top of Settings opens an email to us. You see all of it before you send it.',
    ],
  ],
} as const;
