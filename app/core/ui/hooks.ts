/** What the page frame puts on the window for every part of the app. Each is there only once the gates are passed. */
import type { SectionId } from './section';

export interface MenuHook {
  open(options?: { show?: boolean }): Promise<void>;
  close(): void;
  isOpen(): boolean;
}

export interface SearchHook {
  open(options?: { show?: boolean; query?: string }): Promise<void>;
  close(forget?: boolean): void;
  isOpen(): boolean;
}

declare global {
  interface Window {
    /** Moves to a section by its id, or its place in the section order, and settles once it is drawn. */
    huvoGo?: (target: SectionId | number) => Promise<void>;
    /** Resolves once the redraw that a change has requested is done, or at once if none is pending. */
    huvoRedrawn?: () => Promise<void>;
    /** The open section's id. */
    huvoPage?: () => SectionId | undefined;
    /** Brings the section bar back; with `hold`, it also stays through a scroll that the app makes itself. */
    huvoShowNav?: (hold?: boolean) => void;
    huvoMenu?: MenuHook;
    huvoSearch?: SearchHook;
    /** Opens the tutorial for what is on screen. */
    huvoHelp?: () => void;
    /** The last errors, for a problem report. In memory only. */
    __zarnErrors?: string[];
    /** A shared link waiting to be shown, where the tab's store refused it. */
    __zarnAdd?: string;
  }
}
