/**
 * The direct connection to another device of the same user, over WebRTC. There is no signalling server: the user carries
 * the two session descriptions across as codes. The page has at most one link, and it lasts until the page closes.
 */
import { canInflate } from '../../core/base/inflate';
import { parseUntrusted } from '../../core/base/json';
import { signal } from '../../core/base/signal';
import { isObject } from '../../core/base/value';
import { STUN_SERVER } from '../../core/settings';
import { me, rememberClockOffset, type Device } from '../clock';
import { decode, encode, type LinkCodeKind } from './code';
import { splitIntoPieces, pieceJoiner, LONGEST_PIECE } from './pieces';

export interface DeviceLink {
  /** "offering": the first device's code is ready. "answering": the reply to it is. */
  status: 'idle' | 'offering' | 'answering' | 'connected';
  /** The other device, once it has said who it is. */
  peer: Device | null;
  /** The other device's clock minus this one's, in ms. */
  offset: number | null;
  /** The round trip of the measurement that gave `offset`, in ms. */
  rtt: number | null;
  role: 'offer' | 'answer' | null;
  /** Why the last link or attempt ended, if the user didn't end it on this device. */
  error: string;
}

/** `t` names the type. Everything else is as the other device sent it, unchecked. */
export type LinkMessage = Readonly<Record<string, unknown>>;

interface Session {
  readonly connection: RTCPeerConnection;
  channel?: RTCDataChannel;
  /** Aborted when the session ends, which removes its event listeners. */
  readonly ended: AbortController;
}

/** Without an internet connection, the STUN server never answers. */
const GATHERING_MS = 2500;
const MEASURE_EVERY_MS = 120_000;
const PINGS = { COUNT: 8, EVERY_MS: 120, LAST_MS: 300 };
const LONGEST_NAME = 60;
const OUT_OF_REACH =
  'The devices could not reach each other. Put both on the same Wi‑Fi or hotspot, then start again.';

const IDLE: DeviceLink = { status: 'idle', peer: null, offset: null, rtt: null, role: null, error: '' };

/** The state of the link. This object stays the same, and its fields change. */
export const link: DeviceLink = { ...IDLE };

let session: Session | null = null;

const changed = signal();
const messages = new EventTarget();

/** @returns a function that removes the listener */
export const onChange = (listener: (link: DeviceLink) => void): (() => void) =>
  changed.on(() => listener(link));

/** @returns a function that removes the listener */
export function onMessage(listener: (message: LinkMessage) => void): () => void {
  const call = (event: Event): void => listener((event as CustomEvent<LinkMessage>).detail);
  messages.addEventListener('message', call);
  return () => messages.removeEventListener('message', call);
}

function change(fields: Partial<DeviceLink>): void {
  Object.assign(link, fields);
  changed.emit();
}

// ---- Linking ----

/** Starts a link as the first device, and returns the code that the other device must read. */
export async function createOffer(): Promise<string> {
  const own = start('offer');
  useChannel(own, own.connection.createDataChannel('huvo'));
  return describe(own, 'O', 'offering');
}

/** Joins a link as the second device, and returns the reply code that the first device must read. */
export async function acceptOffer(code: string): Promise<string> {
  const sdp = await decode(code, 'O');
  const own = start('answer');
  const { signal } = own.ended;
  own.connection.addEventListener('datachannel', ({ channel }) => useChannel(own, channel), {
    once: true,
    signal,
  });
  await own.connection.setRemoteDescription({ type: 'offer', sdp });
  return describe(own, 'A', 'answering');
}

/** Applies the reply code on the first device. The link then comes up by itself. */
export async function acceptAnswer(code: string): Promise<void> {
  const own = session;
  if (!own || link.role !== 'offer') throw new Error('Show your code first, then scan the reply');
  const sdp = await decode(code, 'A');
  await own.connection.setRemoteDescription({ type: 'answer', sdp });
}

function start(role: 'offer' | 'answer'): Session {
  if (!canInflate() || !('RTCPeerConnection' in window))
    throw new Error('This browser cannot link devices. Update it, or use another one.');
  end();
  link.role = role;
  const connection = new RTCPeerConnection({ iceServers: [{ urls: STUN_SERVER }] });
  const ended = new AbortController();
  connection.addEventListener(
    'connectionstatechange',
    () => {
      const { connectionState: state } = connection;
      if (['failed', 'disconnected', 'closed'].includes(state)) lose('Connection lost');
      // The second device has to keep trying: its reply may still be on its way to the first one.
      if (state === 'failed' && link.status === 'offering') endWith(OUT_OF_REACH);
    },
    { signal: ended.signal },
  );
  return (session = { connection, ended });
}

async function describe(own: Session, kind: LinkCodeKind, status: 'offering' | 'answering'): Promise<string> {
  const { connection } = own;
  await connection.setLocalDescription();
  await gathered(connection);
  const code = await encode(connection.localDescription?.sdp ?? '', kind);
  if (own !== session) throw new Error('This link was replaced by a newer one.');
  change({ status });
  return code;
}

/** Waits until the device knows its addresses, because the code must carry them all. */
const gathered = (connection: RTCPeerConnection): Promise<void> =>
  new Promise(resolve => {
    const check = (): void => {
      if (connection.iceGatheringState === 'complete') resolve();
    };
    connection.addEventListener('icegatheringstatechange', check);
    setTimeout(resolve, GATHERING_MS);
    check();
  });

/** Ends the link or the attempt. */
export function unlink(): void {
  end();
  changed.emit();
}

function end(): void {
  session?.ended.abort();
  session?.channel?.close();
  session?.connection.close();
  session = null;
  Object.assign(link, IDLE);
}

function endWith(error: string): void {
  unlink();
  change({ error });
}

function lose(error: string): void {
  if (link.status === 'connected') endWith(error);
}

// An erased device that stayed linked would get its log back.
addEventListener('zarn-erased', unlink);

// ---- Messages ----

function useChannel(own: Session, channel: RTCDataChannel): void {
  const { signal } = own.ended;
  const join = pieceJoiner();
  const samples: Sample[] = [];
  own.channel = channel;

  function receive(text: unknown): void {
    const message = parse(text);
    if (!message) return;
    const { t, id, name, a, b } = message;
    if (t === 'c') receive(join(message));
    else if (t === 'hello') {
      // The id is stored with the clock's offset.
      if (typeof id === 'string' && id.length <= LONGEST_NAME && typeof name === 'string')
        change({ peer: { id, name: name.trim().slice(0, LONGEST_NAME) } });
    } else if (t === 'ping') send({ t: 'pong', a, b: Date.now() });
    else if (t === 'pong') {
      if (typeof a === 'number' && typeof b === 'number' && Number.isFinite(a + b))
        samples.push(sample(a, b));
    } else messages.dispatchEvent(new CustomEvent('message', { detail: message }));
  }

  /** Repeats a measurement that failed, for example because the other device's name is late. */
  const measure = async (): Promise<void> => {
    while (!signal.aborted && !(await measureClock(samples, signal)));
  };
  const open = (): void => {
    // Sent before anything else, because the other device shows this name in its messages to the user.
    send({ t: 'hello', id: me.id, name: me.name });
    change({ status: 'connected' });
    void measure();
    // Until there is an offset, the first measurement is still being repeated.
    const timer = setInterval(() => link.offset !== null && void measure(), MEASURE_EVERY_MS);
    signal.addEventListener('abort', () => clearInterval(timer));
  };
  // Chromium can drop what the second device sends before the first one's channel is open. So the second one waits until it
  // hears from the first.
  const opening = link.role === 'answer' ? 'message' : 'open';
  channel.addEventListener(opening, open, { once: true, signal });
  channel.addEventListener('close', () => lose('Connection closed'), { signal });
  channel.addEventListener('message', ({ data }) => receive(data), { signal });
}

function parse(text: unknown): LinkMessage | undefined {
  if (typeof text !== 'string') return undefined;
  try {
    const message = parseUntrusted(text);
    return isObject(message) ? message : undefined;
  } catch {
    return undefined; // A damaged message is dropped. The next one can still be good.
  }
}

/** @returns false if there is no open link, in which case the message is lost */
export function send(message: LinkMessage): boolean {
  const channel = session?.channel;
  if (channel?.readyState !== 'open') return false;
  const text = JSON.stringify(message);
  try {
    if (text.length <= LONGEST_PIECE) channel.send(text);
    else for (const piece of splitIntoPieces(text)) channel.send(JSON.stringify(piece));
    return true;
  } catch {
    return false; // The browser's buffer is full.
  }
}

// ---- The clocks ----

interface Sample {
  readonly off: number;
  readonly rtt: number;
}

function sample(sentAt: number, theirs: number): Sample {
  const now = Date.now();
  return { rtt: now - sentAt, off: theirs - (sentAt + now) / 2 };
}

const pause = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms));

/**
 * Measures how far the other clock is from this one. The quickest of a few pings has the smallest error.
 * @returns false if there was no answer, or if the other device hasn't said who it is
 */
async function measureClock(samples: Sample[], ended: AbortSignal): Promise<boolean> {
  samples.length = 0;
  for (let count = 0; count < PINGS.COUNT; count++) {
    send({ t: 'ping', a: Date.now() });
    await pause(PINGS.EVERY_MS);
  }
  await pause(PINGS.LAST_MS);
  const [best] = samples.filter(({ rtt }) => rtt >= 0).sort((x, y) => x.rtt - y.rtt);
  if (ended.aborted || !best || !link.peer) return false;
  rememberClockOffset(link.peer.id, best);
  change({ offset: best.off, rtt: best.rtt });
  return true;
}
