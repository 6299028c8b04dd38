/** Hooks that the shell puts on `window`. They exist only after the lock and the terms are passed. */
import type { SectionId } from './section';

interface MenuHook {
  open(options?: { show?: boolean }): Promise<void>;
  close(): void;
  isOpen(): boolean;
}

interface SearchHook {
  open(options?: { show?: boolean; query?: string }): Promise<void>;
  close(forget?: boolean): void;
  isOpen(): boolean;
}

declare global {
  interface Window {
    /** Opens a section by id or index, and resolves once it is rendered. */
    huvoGo?: (target: SectionId | number) => Promise<void>;
    /** Resolves once the redraw that a change has requested is done, or at once if none is pending. */
    huvoRedrawn?: () => Promise<void>;
    /** The open section's id. */
    huvoPage?: () => SectionId | undefined;
    /** Shows the section bar. With `hold`, it also stays visible during a programmatic scroll. */
    huvoShowNav?: (hold?: boolean) => void;
    huvoMenu?: MenuHook;
    huvoSearch?: SearchHook;
    /** Opens the tutorial for what is on screen. */
    huvoHelp?: () => void;
    /** Whether a restart would lose typed text or changes that could not be saved. Only in the desktop shell. */
    huvoWouldLose?: () => boolean;
    /** The last errors, for a problem report. In memory only. */
    __zarnErrors?: string[];
    /** A pending shared link, kept here if sessionStorage refused it. */
    __zarnAdd?: string;
  }
}
