/** Refusals, error sentences and small pages that the desktop shell's local server sends. */
import type { ServerResponse } from 'node:http';

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};
const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, letter => ESCAPES[letter] ?? '');

/** Answers with a status and an empty body. Closes the connection, because the request's body may never end. */
export const refuse = (response: ServerResponse, status: number): void =>
  void response.writeHead(status, { Connection: 'close' }).end();

/** Answers 404 with a sentence. */
export const notFound = (response: ServerResponse, sentence: string): void =>
  void response.writeHead(404, { 'Content-Type': 'text/plain', Connection: 'close' }).end(sentence);

const STYLE = `
  :root { color-scheme: light dark }
  body { margin: 0; padding: 15vh 24px; font: 17px/1.5 system-ui, sans-serif; text-align: center }
  main { max-width: 30rem; margin: auto }
  h1 { font-size: 26px; line-height: 1.25 }
  button { font: inherit; font-weight: 600; min-height: 48px; padding: 0 24px; border: 0; border-radius: 10px;
    background: #8a5a12; color: #fff; cursor: pointer }
  button:disabled { opacity: .5; cursor: default }
  [hidden] { display: none }`;

/** Sends a small page with one heading and one paragraph. `extra` is markup that follows the paragraph. */
export function sendPage(
  response: ServerResponse,
  { title, text, policy, extra = '' }: { title: string; text: string; policy: string; extra?: string },
): void {
  const heading = escapeHtml(title);
  response.writeHead(200, {
    'Content-Type': 'text/html; charset=utf-8',
    'Cache-Control': 'no-store',
    'Content-Security-Policy': policy,
    'X-Content-Type-Options': 'nosniff',
  });
  response.end(
    `<!doctype html><html lang="en"><meta charset="utf-8">` +
      `<meta name="viewport" content="width=device-width, initial-scale=1"><title>${heading}</title>` +
      `<style>${STYLE}</style><main><h1>${heading}</h1><p id="text" role="status">${escapeHtml(text)}</p>${extra}</main></html>`,
  );
}

/** Tells the user, in the browser's tab, how to go on in the app. */
export const note = (response: ServerResponse, title: string, text: string): void =>
  sendPage(response, { title, text, policy: "default-src 'none'; style-src 'unsafe-inline'" });
