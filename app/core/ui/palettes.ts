/** The colour themes. The stylesheet's colour rules are generated from this table. */

const SLOTS = [
  'bg',
  'bg2',
  'card',
  'line',
  'text',
  'muted',
  'accent',
  'accent-ink',
  'paper',
  'paper-ink',
] as const;

/**
 * The keys come from SLOTS, so a new slot also becomes a required key here. The compiler can't
 * check the rows themselves, because `colours` casts its result: each row must give exactly ten
 * values, separated by single spaces, in the order of SLOTS.
 */
export type Colours = Record<(typeof SLOTS)[number], string>;

/**
 * A theme needs both colour sets, because `applyPrefs` picks one by the resolved scheme and reads
 * its `bg` for the browser's theme colour. The first entry of PALETTES is also the fallback when a
 * stored id matches no theme, so its position matters.
 */
export interface Palette {
  /**
   * Stored in the preferences and written to the root element's `data-palette`. If an id changes,
   * devices that stored the old one fall back to the first palette.
   */
  id: string;
  /**
   * Shown in the theme summary, as in "Brass · follows device". It can change freely, since
   * lookups go by `id`.
   */
  name: string;
  /**
   * Set by the helper that builds the entry, `classic` or `brand`, and not in the table itself.
   */
  group: 'classic' | 'brand';
  /**
   * Themes built by `classic` have none, so readers must handle its absence.
   */
  blurb?: string;
  /**
   * Values carry the leading "#" that the rows leave out: Noir's dark `bg` is "#0b0b0c", from the
   * row's first value "0b0b0c".
   */
  dark: Colours;
  light: Colours;
}

/** Parses a row of ten colours, in the order of the table's columns. */
const colours = (row: string): Colours =>
  Object.fromEntries(row.split(' ').map((colour, at) => [SLOTS[at], `#${colour}`])) as Colours;

/**
 * Takes rows with the full ten values, including paper and its ink. `brand` appends those last two
 * itself, so its rows have eight. In Noir's dark row the seventh value, e8412c, becomes `accent`
 * and the eighth, 170c0a, becomes `accent-ink`, the colour of text on the accent.
 */
const classic = (id: string, name: string, dark: string, light: string): Palette => ({
  id,
  name,
  group: 'classic',
  dark: colours(dark),
  light: colours(light),
});

/** All brand themes share the same paper colour. */
const brand = (id: string, name: string, blurb: string, dark: string, light: string): Palette => ({
  id,
  name,
  group: 'brand',
  blurb,
  dark: colours(`${dark} f3efe6 24211d`),
  light: colours(`${light} fbf9f4 24211d`),
});

// prettier-ignore
export const PALETTES: readonly Palette[] = [
  //                        bg     bg2    card   line   text   muted  accent on it  paper  its ink
  classic('brass', 'Brass',
    '14110f 1d1915 25201b 3a332b f1e6cf a09584 e0a43a 1a1305 f1e6cf 2a2118',
    'efe8da e6dec9 fbf7ec d4c9b0 2a2118 756a58 b87a10 ffffff fbf7ec 2a2118'),
  classic('noir', 'Noir',
    '0b0b0c 141416 1c1c1e 2f2f32 ececee 9e9ea2 e8412c 170c0a ececee 222224',
    'f3f3f4 e7e7e9 fdfdfd d1d1d4 222224 606064 d2321e ffffff fdfdfd 222224'),
  classic('forest', 'Forest',
    '0f1712 152019 1c2821 2e3d34 e4eee7 93a399 c9b23a 121006 e4eee7 1c2516',
    'e9efe5 dce5d6 fafdf9 c3cfbb 1c2516 596550 7a8a13 0f1107 fafdf9 1c2516'),
  classic('ocean', 'Ocean',
    '0d141c 131c27 1a2531 2b3948 e3ecf7 92a0b1 3cc1b8 051211 e3ecf7 19232a',
    'e7eef3 d9e3ea f9fcfe bfcdd7 19232a 54636d 0f8f87 051211 f9fcfe 19232a'),
  classic('plum', 'Plum',
    '17101a 201724 291f2e 3f3145 f0e8f4 a699ab e07ab0 160c11 f0e8f4 281d2b',
    'f1e9f3 e8dceb fdfafe d3c4d7 281d2b 695a6d b23c7f ffffff fdfafe 281d2b'),
  classic('mono', 'Mono',
    '121212 1a1a1a 222222 363636 ebebeb 9e9e9e e6e6e6 111111 ebebeb 222222',
    'f4f4f4 e8e8e8 fdfdfd d1d1d1 222222 606060 222222 ffffff fdfdfd 222222'),
  brand('sony', 'Sony', 'graphite with Alpha orange',
    '0f0f10 17171a 1f1f22 323236 ebebed 9e9ea3 ff7a1a 170d08',
    'f4f4f5 e8e8ea fdfdfd d2d2d5 222224 606064 c04f00 ffffff'),
  brand('canon', 'Canon', 'warm black with Canon red',
    '141011 1d1819 251f21 3a3335 efe9eb a49c9e e2231a ffffff',
    'f7f3f3 ede7e7 fffdfd d7cfd0 262020 665e5e c0130b ffffff'),
  brand('nikon', 'Nikon', 'black with Nikon yellow',
    '121210 1a1a18 22221f 363632 ebebe9 9f9f9a ffe100 111006',
    'f6f5ec ebeadc fefefa d5d3c1 242215 64614e d6b400 120f06'),
  brand('fujifilm', 'Fujifilm', 'deep green, Fuji green accent',
    '0f1512 161e1a 1d2621 2f3b35 e6ede9 96a29b 1fbf74 08120c',
    'eef4f0 e0e9e3 fcfefc c8d3cc 1b241e 57645c 007a44 ffffff'),
  brand('lumix', 'Lumix', 'midnight with Panasonic blue',
    '0e1220 151a2c 1c2237 2d3551 e6ebf8 979eb2 4d86ff 0b0f18',
    'eef1f8 e1e5f0 fcfdff c9cfdc 1d212b 5a606f 0041c0 ffffff'),
  brand('blackmagic', 'Blackmagic', 'studio grey with a Blackmagic orange',
    '131313 1c1c1c 252525 3b3b3b ebebeb a2a2a2 ff8a2b 160d07',
    'f2f2f2 e6e6e6 fdfdfd d0d0d0 222222 606060 b84f00 ffffff'),
  brand('red', 'RED', 'true black with RED red',
    '0d0d0d 151515 1d1d1d 303030 ebebeb 9e9e9e e5001f ffffff',
    'f5f2f2 eae6e6 fefdfd d5cfcf 252020 655f5f c0001a ffffff'),
  brand('arri', 'ARRI', 'ARRI blue on navy',
    '0c1424 121c31 18243c 283857 e5ebf8 959fb2 5aa9ff 091018',
    'edf2f9 dfe7f1 fcfeff c6d0de 1b222c 576170 1f4e9c ffffff'),
  brand('leica', 'Leica', 'graphite and the red dot',
    '0c0c0c 151514 1e1e1c 31312f ececea 9f9f9c e2001a ffffff',
    'f4f4f4 e8e8e6 fdfdfc d1d1ce 222220 60605d cf0014 ffffff'),
  brand('gopro', 'GoPro', 'deep sea blue, GoPro cyan',
    '0b1220 111a2c 172237 283651 e5ebf8 959fb2 19b0ff 071117',
    'eaf4fa dae9f2 fafeff c0d3df 14242d 4e6471 006fa6 ffffff'),
  brand('dji', 'DJI', 'cool graphite, silver-blue accent',
    '111314 191b1d 202325 333739 e9eced 9b9fa1 9ec5d6 061116',
    'eef1f3 e1e6e9 fcfefe c9cfd3 1e2225 5b6166 3b6b85 ffffff'),
];
