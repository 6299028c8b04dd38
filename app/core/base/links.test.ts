/*
 * Checks that typed text becomes a web, phone, mail, text-message or map link without changing its
 * kind or adding parts to it. Refused web addresses come back as an empty string, so those rows
 * expect "". The phone rows run through both the call and the message link, which must dial the
 * same digits.
 */
import { expect, test } from 'vitest';
import { mailUrl, mapsUrl, safeUrl, smsUrl, telUrl } from './links';

test.each([
  ['zarn.example/work?a=1', 'https://zarn.example/work?a=1'],
  ['  zarn.example ', 'https://zarn.example'],
  ['http://zarn.example', 'http://zarn.example'],
  ['HTTPS://zarn.example', 'HTTPS://zarn.example'],
  ['javascript:alert(1)', ''],
  ['JavaScript:alert(1)', ''],
  ['data:text/html,x', ''],
  ['mailto:a@b.example', ''],
  ['file:///etc/passwd', ''],
  ['localhost:8080', ''],
  ['', ''],
  [null, ''],
])('the address %j opens as %j', (typed, address) => expect(safeUrl(typed)).toBe(address));

test('a browser reads a safe address as http or https, whatever hides in it', () => {
  for (const typed of [
    'java\nscript:alert(1)',
    '\u0001javascript:alert(1)',
    '//evil.example',
    'java\tscript:x',
  ]) {
    const address = safeUrl(typed);
    // An empty or unparsable result also passes, as neither can be opened as another scheme.
    if (address && URL.canParse(address)) expect(new URL(address).protocol).toMatch(/^https?:$/);
  }
});

test('what was typed can’t add to a link', () => {
  // Letters and punctuation go but their digits stay, so the 12 and the 3 end up in the number.
  expect(telUrl('020-7946 x12;ext=3')).toBe('tel:0207946123');
  expect(mapsUrl('1 High St & Co?')).toContain('/maps/search/?api=1&query=1%20High%20St%20%26%20Co%3F');
  expect(mailUrl('a+b@c.example?bcc=x@y.example')).toBe('mailto:a%2Bb@c.example%3Fbcc%3Dx@y.example');
  expect(mailUrl(['a@b.example', 'c@d.example'], { subject: 'Call & time' })).toBe(
    'mailto:a@b.example,c@d.example?subject=Call%20%26%20time',
  );
  expect(smsUrl('020 7946', 'See you at 6')).toBe('sms:0207946?&body=See%20you%20at%206');
});

// Only an exact "(0)" after a country code is dropped; "(020)" keeps its zero.
test.each([
  ['+44 (0)20 7946 0018', '+442079460018'],
  ['0044 (0) 20 7946 0018', '00442079460018'],
  ['(0)20 7946 0018', '02079460018'],
  ['+1 (020) 555', '+1020555'],
  // Italian numbers keep their zero.
  ['+39 (0)6 1234', '+39061234'],
  ['٠٥٠ ١٢٣ ٤٥٦٧', '0501234567'],
  ['＋８１ ３-１２３４-５６７８', '+81312345678'],
])('%s dials %s', (typed, dialled) => {
  expect([telUrl(typed), smsUrl(typed)]).toEqual([`tel:${dialled}`, `sms:${dialled}`]);
});

test.each<[string, (text: string) => string]>([
  ['mail', text => mailUrl('', { body: text })],
  ['text message', text => smsUrl('1', text)],
  ['map', mapsUrl],
])('half an emoji is left out of a %s link, and a whole one is kept', (_, url) => {
  // Three code units are one whole emoji and the first half of the next.
  expect(url('🎬🎬'.slice(0, 3))).toBe(url('🎬'));
  expect(url('🎬')).toContain('%F0%9F%8E%AC');
});
