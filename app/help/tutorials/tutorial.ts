/** What a tutorial consists of, and the two kinds of card that it is written with. */
import type { SectionId } from '../../core/ui/section';
import type { TourStep } from '../tour/step';

export type TutorialKey =
  | 'setup'
  | 'around'
  | 'bookings'
  | 'day'
  | 'booking'
  | 'strips'
  | 'callsheet'
  | 'money'
  | 'moneycourse'
  | 'crew'
  | 'gear'
  | 'venues'
  | 'insurance'
  | 'me'
  | 'field'
  | 'tccourse'
  | 'tcnotes'
  | 'tclog'
  | 'tcsync'
  | 'tclink'
  | 'tcimport'
  | 'tcprompt'
  | 'tcremote'
  | 'tcexport'
  | 'settings';

interface Common {
  name: string;
  /** The section that has to be open first. */
  page?: SectionId;
  /** It explains a sheet or an overlay, and runs on top of it. */
  sheet?: true;
  /** The list of tutorials leaves it out. */
  hidden?: true;
  /** The element in which the cards look for what they point at. Without it: the page, or the top sheet. */
  root?: () => Element | null;
}

/** Either a fixed list of cards, or a function that makes them from what is on the screen when the tutorial starts. */
export type Tutorial = Common & ({ steps: readonly TourStep[] } | { dynamic: () => TourStep[] });

type StepOptions = Omit<TourStep, 'title' | 'text' | 'target'>;

/** A card that points at the first of `targets` (CSS selectors) that is visible. Options may follow the last one. */
export function T(title: string, text: string, ...targets: [...string[], string | StepOptions]): TourStep {
  const options = targets.at(-1);
  const target = targets.filter(item => typeof item === 'string');
  return { title, text, target, ...(typeof options === 'object' && options) };
}

/** A card to read, which points at nothing. */
export const C = (title: string, text: string): TourStep => ({ title, text });
