/** The sheet in which a remote changes the settings of the screen that it drives. */
import { byId } from '../../core/store/database';
import { sheet } from '../../core/ui/sheet';
import { importScript } from '../../tcnotes/script/open';
import { settingsPanel } from '../panel/settings-panel';
import { P, type DirectionsDisplay, type PrompterSettings } from '../settings';
import type { FarScreen } from './far-screen';

export interface FarSettingsSheet {
  directions(): DirectionsDisplay;
  /** Takes over the settings that the far screen has reported, or none if it is gone. */
  update(reported: Partial<PrompterSettings>): void;
  open(): void;
  close(): void;
}

/** @param onChange called after the user has changed a setting */
export function farSettingsSheet(logId: string, screen: FarScreen, onChange: () => void): FarSettingsSheet {
  /** Includes the changes that the far screen hasn't reported back yet. */
  let settings: Partial<PrompterSettings> = {};
  let close: (() => void) | undefined;

  return {
    directions: () => settings.dirs ?? P.dirs,
    update: reported => void (settings = reported),
    open() {
      const panel = settingsPanel(logId, onChange, {
        get: () => ({ ...P, ...settings }),
        set(key, value) {
          settings = { ...settings, [key]: value };
          screen.send('set', { key, value });
        },
        goto: line => screen.send('goto', line),
        replace() {
          close?.();
          void importScript(byId('logs', logId) ?? null, null, { view: 'prompter' });
        },
      });
      ({ close } = sheet(`Settings on ${screen.name}`, panel));
    },
    close: () => close?.(),
  };
}
