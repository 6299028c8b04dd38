import type { BrowserContext } from 'playwright';
import type { Network } from './network.ts';

/** Sends a device's requests for the network's services there, page loads and scripts included. */
export async function routeThrough(context: BrowserContext, network: Network): Promise<void> {
  await context.route(
    url => !!network.serviceAt(url.href),
    async route => {
      const request = route.request();
      const reply = await network.send({
        method: request.method(),
        url: request.url(),
        headers: request.headers(),
        body: request.postData() ?? '',
      });
      if (!reply) return route.abort('connectionreset');
      // The page's origin differs from the service's, so without these headers the browser would
      // withhold the reply. The service's own headers win.
      const cors = { 'access-control-allow-origin': '*', 'access-control-expose-headers': '*' };
      return route.fulfill({ ...reply, headers: { ...cors, ...reply.headers } });
    },
  );
}
