/**
 * Stands in for Electron, which tests can't download. Its windows are real Chromium windows on two displays. It puts the
 * page bridge on a page before the page's scripts, passes messages, asks the shell about new windows, navigations and
 * permissions, and obeys the answers. It knows only what the desktop shell uses.
 */
import { EventEmitter, once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type {
  BrowserWindowConstructorOptions,
  Display,
  MenuItemConstructorOptions,
  MessageBoxOptions,
  Rectangle,
  Session,
  WindowOpenHandlerResponse,
} from 'electron';
import { chromium, type Browser, type BrowserContext, type CDPSession, type Page } from 'playwright';
import { LAUNCH_OPTIONS } from '../../scripts/chromium.mjs';
import type { ElectronParts } from '../../desktop/runtime';

type RequestHandler = NonNullable<Parameters<Session['setPermissionRequestHandler']>[0]>;
type CheckHandler = NonNullable<Parameters<Session['setPermissionCheckHandler']>[0]>;

/** The primary display, and one to its right. */
const DISPLAYS = [
  { id: 1, workArea: { x: 0, y: 0, width: 1600, height: 1200 } },
  { id: 2, workArea: { x: 1600, y: 0, width: 1280, height: 720 } },
] as Display[];

/** The permissions that the shell is asked for, each with Chromium's name for it. */
const PERMISSIONS = [
  ['media', 'microphone'],
  ['geolocation', 'geolocation'],
  ['notifications', 'notifications'],
] as const;

const event = <Fields extends object>(
  fields: Fields,
): Fields & { preventDefault: () => void; defaultPrevented: boolean } => {
  const made = {
    ...fields,
    defaultPrevented: false,
    preventDefault: () => void (made.defaultPrevented = true),
  };
  return made;
};

/** The sandbox's `require`, and the page's end of the messages. Runs in the page, before its own scripts. */
const bridgeHost = (script: string): string => `if (window === top) {
  const listeners = new Map();
  const listenersOf = channel => listeners.get(channel) ?? listeners.set(channel, new Set()).get(channel);
  window.standInReceive = (channel, message) => listenersOf(channel).forEach(listener => listener({}, message));
  const invoke = window.standInInvoke;
  const electron = {
    contextBridge: { exposeInMainWorld: (name, api) => void (window[name] = Object.freeze(api)) },
    ipcRenderer: {
      invoke: (channel, argument) => invoke(channel, argument),
      on: (channel, listener) => listenersOf(channel).add(listener),
      off: (channel, listener) => listenersOf(channel).delete(listener),
    },
  };
  const require = name => {
    if (name !== 'electron') throw new Error('module not found: ' + name);
    return electron;
  };
  ((require, process) => {
${script}
})(require, { platform: 'linux' });
}`;

class Contents extends EventEmitter {
  openHandler: (details: { url: string }) => WindowOpenHandlerResponse = () => ({ action: 'allow' });
  readonly #page: Promise<Page>;

  constructor(page: Promise<Page>) {
    super();
    this.#page = page;
  }

  setWindowOpenHandler(handler: typeof this.openHandler): void {
    this.openHandler = handler;
  }

  send(channel: string, message: unknown): void {
    // A message to a page that is loading or gone is lost.
    void this.#page
      .then(page =>
        page.evaluate(
          ([name, sent]) =>
            (window as unknown as { standInReceive?: (...args: unknown[]) => void }).standInReceive?.(
              name,
              sent,
            ),
          [channel, message] as const,
        ),
      )
      .catch(() => {});
  }

  readonly executeJavaScript = async (code: string): Promise<unknown> => (await this.#page).evaluate(code);
}

export class DesktopRuntime {
  /** Whether another copy of the app is running. */
  otherCopy = false;
  displays = DISPLAYS;
  /** The port that the app's usual one leads to. Set it before a window opens. */
  port = 0;
  /** Prepares the session's pages, for example with routes to outside services. */
  prepare: (context: BrowserContext) => Promise<unknown> = async () => {};
  /** Chooses a button of a message box. The default is the button that Enter presses. */
  answer: (box: MessageBoxOptions) => number = box => box.defaultId ?? 0;

  readonly boxes: MessageBoxOptions[] = [];
  readonly errors: [title: string, text: string][] = [];
  /** The addresses opened in the system's own programs. */
  readonly opened: string[] = [];
  readonly windows: Window[] = [];
  menu: MenuItemConstructorOptions[] = [];
  quits = 0;

  readonly userData = mkdtempSync(join(tmpdir(), 'zarn-desktop-'));
  readonly app = Object.assign(new EventEmitter(), {
    isPackaged: false,
    userAgentFallback:
      'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/150.0.0.0 Safari/537.36',
    commandLine: { appendSwitch: (name: string, value: string) => void this.#switches.set(name, value) },
    requestSingleInstanceLock: () => !this.otherCopy,
    whenReady: async () => {},
    getVersion: () => '1.5.2',
    getPath: () => this.userData,
    quit: () => {
      this.quits++;
    },
  });
  readonly handlers = new Map<string, (event: object, argument: unknown) => unknown>();
  readonly #switches = new Map<string, string>();
  #onRequest: RequestHandler = (_page, _permission, answer) => answer(true);
  #onCheck: CheckHandler = () => true;
  #browser: Promise<Browser> | undefined;
  #session: Promise<BrowserContext> | undefined;

  /** Everything that the shell asks Electron for. */
  get electron(): ElectronParts {
    const open = (options: BrowserWindowConstructorOptions): Window => new Window(this, options);
    const box = (...args: unknown[]): number => {
      const options = args.at(-1) as MessageBoxOptions;
      this.boxes.push(options);
      return this.answer(options);
    };
    const parts = {
      app: this.app,
      BrowserWindow: class {
        constructor(options: BrowserWindowConstructorOptions) {
          return open(options);
        }
      },
      dialog: {
        showMessageBox: async (...args: unknown[]) => ({ response: box(...args) }),
        showMessageBoxSync: box,
        showErrorBox: (title: string, text: string) => void this.errors.push([title, text]),
      },
      ipcMain: { handle: this.handlers.set.bind(this.handlers) },
      Menu: {
        buildFromTemplate: (template: MenuItemConstructorOptions[]) => template,
        setApplicationMenu: (menu: MenuItemConstructorOptions[]) => void (this.menu = menu),
      },
      net: { fetch },
      screen: {
        getAllDisplays: () => this.displays,
        getDisplayMatching: ({ x }: Rectangle) => this.displays.findLast(({ workArea }) => workArea.x <= x),
      },
      session: {
        defaultSession: {
          setPermissionRequestHandler: (handler: RequestHandler) => void (this.#onRequest = handler),
          setPermissionCheckHandler: (handler: CheckHandler) => void (this.#onCheck = handler),
        },
      },
      shell: { openExternal: async (address: string) => void this.opened.push(address) },
    };
    return parts as unknown as ElectronParts;
  }

  get browser(): Promise<Browser> {
    const screens = DISPLAYS.map(
      ({ workArea: { x, y, width, height } }) => `{${x},${y} ${width}x${height}}`,
    ).join('');
    const rules = [
      `MAP localhost:47831 127.0.0.1:${this.port}`,
      this.#switches.get('host-resolver-rules') ?? 'EXCLUDE localhost',
    ];
    return (this.#browser ??= chromium.launch({
      ...LAUNCH_OPTIONS,
      args: [...LAUNCH_OPTIONS.args, `--screen-info=${screens}`, `--host-resolver-rules=${rules.join()}`],
    }));
  }

  /** The storage and the network that all windows of the shell share. */
  get session(): Promise<BrowserContext> {
    return (this.#session ??= this.browser.then(async browser => {
      const session = await browser.newContext({
        viewport: null,
        userAgent: this.app.userAgentFallback,
        reducedMotion: 'reduce',
        locale: 'en-GB',
      });
      session.setDefaultTimeout(90_000);
      await this.prepare(session);
      return session;
    }));
  }

  /** Whether the shell grants a permission to a page that asks for it, and to one that only checks. */
  mayUse(permission: string, address: string): boolean {
    let granted = false;
    const page = { requestingUrl: address } as never;
    this.#onRequest({} as never, permission as never, answer => (granted = answer), page);
    const checked = this.#onCheck(null, permission as never, `${new URL(address).origin}/`, page);
    if (granted !== checked) throw new Error('The shell contradicts itself');
    return granted;
  }

  /** Grants a site what the shell grants it. */
  async askPermissions(address: string): Promise<void> {
    const granted = PERMISSIONS.filter(([name]) => this.mayUse(name, address)).map(([, name]) => name);
    const { origin } = new URL(address);
    if (granted.length) await (await this.session).grantPermissions(granted, { origin });
  }

  async stop(): Promise<void> {
    await (await this.#browser)?.close();
    rmSync(this.userData, { recursive: true, force: true });
  }
}

export class Window extends EventEmitter {
  readonly options: BrowserWindowConstructorOptions;
  /** The real window's page. */
  readonly page: Promise<Page>;
  readonly webContents: Contents;
  readonly #runtime: DesktopRuntime;
  #tools: CDPSession | undefined;
  #loading = '';
  #destroyed = false;
  minimized = false;
  maximized = false;
  focused = 0;

  /** @param opened The page, if another page has opened this window. */
  constructor(runtime: DesktopRuntime, options: BrowserWindowConstructorOptions, opened?: Page) {
    super();
    this.#runtime = runtime;
    this.options = options;
    this.page = this.#start(opened);
    this.webContents = new Contents(this.page);
    runtime.windows.push(this);
  }

  async #start(opened?: Page): Promise<Page> {
    const session = await this.#runtime.session;
    const page = opened ?? (await session.newPage());
    const { preload } = this.options.webPreferences ?? {};
    if (preload) {
      await page.exposeBinding('standInInvoke', ({ frame }, channel: string, argument: unknown) =>
        this.#runtime.handlers.get(channel)?.({ senderFrame: { url: frame.url() } }, argument),
      );
      await page.addInitScript(bridgeHost(readFileSync(preload, 'utf8')));
    }
    this.#tools = await session.newCDPSession(page);
    await this.#tools.send('Page.enable');
    await this.#place();
    this.#followNewWindows(page);
    await this.#guardNavigation(page);
    page.on('dialog', async dialog => {
      const asked = event({});
      if (dialog.type() === 'beforeunload') this.webContents.emit('will-prevent-unload', asked);
      else asked.preventDefault();
      if (asked.defaultPrevented) return dialog.accept();
      await dialog.dismiss();
      // Until the page has heard the answer, Chromium ignores a second attempt to close it.
      await page.evaluate(() => {});
      this.emit('stayed');
    });
    page.on('close', () => {
      this.#destroyed = true;
      this.#runtime.windows.splice(this.#runtime.windows.indexOf(this), 1);
      this.emit('closed');
      if (!this.#runtime.windows.length) this.#runtime.app.emit('window-all-closed');
    });
    return page;
  }

  async #place(): Promise<void> {
    const { x: left, y: top, width, height, fullscreen } = this.options;
    const { windowId } = (await this.#tools?.send('Browser.getWindowForTarget')) ?? { windowId: 0 };
    await this.#tools?.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } });
    if (fullscreen)
      await this.#tools?.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'fullscreen' } });
  }

  #followNewWindows(page: Page): void {
    const answers: WindowOpenHandlerResponse[] = [];
    this.#tools?.on('Page.windowOpen', ({ url }) => answers.push(this.webContents.openHandler({ url })));
    page.on('popup', popup => {
      const answer = answers.shift();
      if (answer?.action !== 'allow') return void popup.close();
      const child = new Window(this.#runtime, answer.overrideBrowserWindowOptions ?? {}, popup);
      this.webContents.emit('did-create-window', child);
    });
  }

  async #guardNavigation(page: Page): Promise<void> {
    const mayGo = (url: string): boolean => {
      const asked = event({ url });
      // Electron asks only about navigations that the page starts.
      if (url !== this.#loading) this.webContents.emit('will-navigate', asked);
      return !asked.defaultPrevented;
    };
    // Addresses such as "tel:" make no request.
    this.#tools?.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
      if (!url.startsWith('http') && disposition === 'currentTab') mayGo(url);
    });
    await page.route('**', async route => {
      const request = route.request();
      const leaves = request.isNavigationRequest() && request.frame() === page.mainFrame();
      return leaves && !mayGo(request.url()) ? route.abort('aborted') : route.fallback();
    });
  }

  async loadURL(address: string): Promise<void> {
    const page = await this.page;
    await this.#runtime.askPermissions(address);
    this.#loading = address;
    await page.goto(address, { waitUntil: 'commit' });
    this.emit('ready-to-show');
  }

  isDestroyed = (): boolean => this.#destroyed;
  isMinimized = (): boolean => this.minimized;
  isMaximized = (): boolean => this.maximized;
  maximize = (): void => void (this.maximized = true);
  restore = (): void => void (this.minimized = false);
  show = (): void => {};
  focus(): void {
    this.focused++;
  }
  getBounds = (): Rectangle => this.getNormalBounds();
  getNormalBounds(): Rectangle {
    const { x = 0, y = 0, width = 800, height = 600 } = this.options;
    return { x, y, width, height };
  }

  /** Closes the window as its close button does, and resolves once it is closed or the page has objected. */
  async close(): Promise<void> {
    this.emit('close', event({}));
    const ended = Promise.race([once(this, 'closed'), once(this, 'stayed')]);
    await (await this.page).close({ runBeforeUnload: true });
    await ended;
  }
}
