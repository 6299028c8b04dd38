import { mailUrl } from '../core/base/links';

/** Some mail apps cut off a longer link, or don't open at all. */
const MAX_LINK_LENGTH = 1700;

/** A mail link. If it would be too long it carries `shortBody` instead, and the caller copies the body on a tap. */
export function fittedMailUrl(
  to: string[],
  { subject, body, shortBody }: { subject: string; body: string; shortBody: string },
): { href: string; shortened: boolean } {
  const whole = mailUrl(to, { subject, body });
  const shortened = whole.length > MAX_LINK_LENGTH;
  return { href: shortened ? mailUrl(to, { subject, body: shortBody }) : whole, shortened };
}
