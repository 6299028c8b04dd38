/**
 * The connection between one device and the outside services of a test. It runs in Node and in the browser: use `fetch`
 * in place of the global one, or pass the network to `routeThrough` for a Playwright context.
 */

/** A request as plain data. Header names are in lower case. */
export interface Call {
  method: string;
  url: string;
  headers: Record<string, string>;
  body: string;
}

export interface Reply {
  status: number;
  headers?: Record<string, string>;
  body?: string;
}

export interface Service {
  origins: string[];
  /** Throws `UnknownRequest` for anything that the real service would not understand. */
  answer(call: Call): Reply | Promise<Reply>;
  /** The reply with which the real service reports this status. */
  failure(status: number): Reply;
}

/**
 * What can go wrong with a request: the service refuses it with a status, the connection breaks before or after the
 * service has acted on it, nothing ever comes back, or something else answers in the service's place.
 */
export type Fault = number | 'request lost' | 'reply lost' | 'no answer' | Reply;

export class UnknownRequest extends Error {}

export class Network {
  /** Every request that the device tried to send. */
  readonly calls: Call[] = [];
  /** Requests that no service understood. Tests expect this to stay empty. */
  readonly unknown: string[] = [];
  /** Decides for each request whether it goes wrong. It may also delay the request, by returning a promise. */
  fault: (call: Call) => Fault | void | Promise<Fault | void> = () => {};
  readonly services: Service[];

  constructor(...services: Service[]) {
    this.services = services;
  }

  /** Returns null if the connection breaks. */
  async send(call: Call): Promise<Reply | null> {
    this.calls.push(call);
    const fault = await this.fault(call);
    if (fault === 'request lost') return null;
    if (fault === 'no answer') return new Promise(() => {});
    if (typeof fault === 'object') return fault;
    try {
      const service = this.serviceAt(call.url);
      if (!service) throw new UnknownRequest('no such host');
      if (typeof fault === 'number') return service.failure(fault);
      const reply = await service.answer(call);
      return fault === 'reply lost' ? null : reply;
    } catch (error) {
      if (!(error instanceof UnknownRequest)) throw error;
      this.unknown.push(`${call.method} ${call.url}: ${error.message}`);
      return { status: 400, body: error.message };
    }
  }

  serviceAt(url: string): Service | undefined {
    return this.services.find(({ origins }) => origins.includes(new URL(url).origin));
  }

  readonly fetch = async (input: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
    const request = new Request(input, init);
    const { method, url } = request;
    const headers = Object.fromEntries(request.headers);
    const body = await request.text();
    const aborted = new Promise<never>((_, reject) => {
      request.signal.addEventListener('abort', () => reject(request.signal.reason));
    });
    const reply = await Promise.race([this.send({ method, url, headers, body }), aborted]);
    if (!reply) throw new TypeError('Failed to fetch');
    return new Response(reply.body || null, reply);
  };
}
