/**
 * Typical freelance videography rates before tax, which a new price list starts from. They are estimates for an
 * experienced solo operator outside the most expensive cities. `seed-lines.ts` gives the unit of each.
 */

export const RATES_AS_OF = 'November 2026';

export type Region = 'us' | 'ca' | 'uk' | 'eu' | 'au';
export type RateRange = readonly [low: number, typical: number, high: number];
export type RateKey = keyof typeof FIGURES;

interface RegionRates {
  /** The currency of the figures. */
  code: string;
  items: Record<RateKey, RateRange>;
  /** The lines for which few published rates exist. */
  thin: readonly RateKey[];
}

// One row per line, so that the regions can be compared at a glance.
// prettier-ignore
const FIGURES = {
  //              us (USD)            ca (CAD)            uk (GBP)            eu (EUR)            au (AUD)
  shoot_day:     [[700, 1200, 2200],  [800, 1200, 2000],  [400, 600, 950],    [450, 750, 1200],   [750, 1200, 2000]],
  shoot_half:    [[450, 750, 1300],   [500, 750, 1200],   [250, 375, 600],    [300, 450, 750],    [500, 750, 1200]],
  shoot_hour:    [[100, 175, 300],    [110, 175, 275],    [60, 90, 140],      [70, 110, 175],     [120, 180, 300]],
  event_hour:    [[125, 200, 350],    [125, 190, 300],    [70, 110, 175],     [80, 125, 200],     [140, 220, 350]],
  second_camera: [[400, 650, 1000],   [450, 650, 1000],   [250, 350, 550],    [300, 450, 700],    [450, 700, 1100]],
  sound:         [[550, 850, 1300],   [550, 800, 1200],   [350, 475, 700],    [350, 550, 800],    [650, 900, 1300]],
  gaffer:        [[500, 750, 1100],   [500, 700, 1000],   [325, 450, 650],    [350, 500, 750],    [600, 850, 1200]],
  drone:         [[800, 1400, 2500],  [800, 1300, 2200],  [450, 750, 1200],   [500, 900, 1500],   [900, 1400, 2400]],
  director:      [[800, 1500, 3000],  [800, 1400, 2500],  [450, 750, 1400],   [550, 900, 1600],   [900, 1500, 2800]],
  dit:           [[500, 750, 1200],   [500, 700, 1050],   [300, 425, 650],    [350, 500, 750],    [550, 800, 1150]],
  prompter:      [[450, 700, 1000],   [450, 650, 950],    [300, 425, 600],    [350, 500, 750],    [550, 750, 1100]],
  cam_hire:      [[150, 300, 600],    [175, 325, 600],    [90, 175, 350],     [100, 200, 400],    [175, 325, 650]],
  light_hire:    [[100, 200, 450],    [100, 225, 450],    [60, 120, 275],     [70, 140, 300],     [120, 225, 500]],
  audio_hire:    [[50, 100, 225],     [60, 120, 250],     [35, 70, 150],      [40, 80, 175],      [60, 125, 250]],
  gimbal_hire:   [[50, 90, 175],      [60, 100, 175],     [35, 60, 110],      [40, 70, 125],      [70, 110, 200]],
  preprod:       [[350, 600, 1000],   [400, 600, 1000],   [200, 325, 500],    [250, 400, 650],    [400, 650, 1000]],
  recce:         [[150, 300, 600],    [175, 300, 550],    [100, 175, 300],    [120, 220, 400],    [200, 350, 600]],
  edit_hour:     [[45, 75, 150],      [60, 95, 150],      [30, 45, 75],       [40, 65, 100],      [60, 95, 150]],
  edit_day:      [[350, 600, 1100],   [450, 700, 1100],   [225, 350, 550],    [300, 480, 750],    [480, 750, 1150]],
  grade:         [[60, 100, 200],     [70, 110, 185],     [40, 60, 110],      [50, 80, 135],      [80, 120, 200]],
  mix:           [[50, 85, 150],      [60, 95, 150],      [35, 55, 90],       [45, 70, 115],      [70, 110, 175]],
  motion:        [[55, 95, 175],      [65, 100, 160],     [35, 55, 90],       [50, 75, 120],      [75, 115, 175]],
  captions:      [[2, 5, 12],         [3, 7, 15],         [3, 8, 15],         [3, 8, 20],         [5, 15, 30]],
  social_cut:    [[75, 150, 350],     [90, 175, 350],     [50, 100, 200],     [60, 130, 275],     [100, 180, 375]],
  revision:      [[75, 150, 300],     [100, 190, 300],    [50, 90, 175],      [70, 130, 225],     [100, 190, 325]],
  music:         [[30, 80, 250],      [40, 100, 300],     [25, 60, 180],      [30, 70, 200],      [45, 110, 350]],
  stock_clip:    [[30, 80, 200],      [40, 100, 250],     [25, 60, 160],      [25, 70, 180],      [45, 110, 280]],
  travel_time:   [[30, 50, 90],       [35, 55, 90],       [20, 30, 50],       [25, 40, 65],       [40, 60, 100]],
  mileage:       [[0.7, 0.76, 1],     [0.5, 0.73, 0.85],  [0.45, 0.55, 0.75], [0.25, 0.4, 0.65],  [0.85, 0.9, 1.1]],
  rush:          [[150, 350, 800],    [175, 350, 750],    [100, 200, 450],    [120, 250, 550],    [200, 375, 800]],
  raw_handover:  [[150, 400, 1000],   [175, 400, 900],    [100, 225, 550],    [120, 275, 650],    [200, 400, 950]],
  archive:       [[50, 100, 250],     [50, 110, 250],     [30, 60, 150],      [40, 80, 180],      [60, 120, 275]],
  wedding:       [[1800, 3000, 5500], [2000, 3000, 5000], [900, 1400, 2800],  [1000, 1800, 3500], [2000, 3300, 5500]],
} as const satisfies Record<string, readonly [RateRange, RateRange, RateRange, RateRange, RateRange]>;

const column = (index: 0 | 1 | 2 | 3 | 4): RegionRates['items'] =>
  Object.fromEntries(Object.entries(FIGURES).map(([key, row]) => [key, row[index]])) as RegionRates['items'];

export const RATES: Record<Region, RegionRates> = {
  us: {
    code: 'USD',
    items: column(0),
    thin: ['preprod', 'recce', 'captions', 'revision', 'travel_time', 'rush', 'archive'],
  },
  ca: {
    code: 'CAD',
    items: column(1),
    thin: [
      'director',
      'preprod',
      'recce',
      'grade',
      'mix',
      'motion',
      'revision',
      'travel_time',
      'rush',
      'raw_handover',
      'archive',
    ],
  },
  uk: {
    code: 'GBP',
    items: column(2),
    thin: ['prompter', 'preprod', 'recce', 'revision', 'travel_time', 'rush', 'raw_handover', 'archive'],
  },
  eu: {
    code: 'EUR',
    items: column(3),
    thin: [
      'second_camera',
      'sound',
      'gaffer',
      'dit',
      'prompter',
      'preprod',
      'recce',
      'mix',
      'social_cut',
      'travel_time',
      'raw_handover',
      'archive',
    ],
  },
  au: {
    code: 'AUD',
    items: column(4),
    thin: [
      'gaffer',
      'director',
      'dit',
      'prompter',
      'preprod',
      'grade',
      'captions',
      'travel_time',
      'rush',
      'raw_handover',
      'archive',
    ],
  },
};
