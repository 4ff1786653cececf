/*
 * Checks that `safeHtml` lets plain tags and web links through, doesn't escape entities twice, and
 * shows other tags, tags with attributes and script links as the text they were written in.
 */
import { expect, test } from 'vitest';
import { safeHtml } from './mailbox';

test.each([
  ['<p>Hi <strong>Ada</strong><br></p>', '<p>Hi <strong>Ada</strong><br></p>'],
  ['R&amp;D &#38; &#60;b&#62;', 'R&amp;D &#38; &#60;b&#62;'],
  [
    '<a rel="noopener" href="https://x.example/?a=1&amp;b=2">x</a>',
    '<a href="https://x.example/?a=1&amp;b=2" rel="noreferrer" target="_blank">x</a>',
  ],
  ['<img src=x onerror=alert(1)>', '&#60;img src=x onerror=alert(1)&#62;'],
  ['<p onclick="x()">a</p>', '&#60;p onclick=&#34;x()&#34;&#62;a</p>'],
  ['<a href="javascript:x()">a</a>', '&#60;a href=&#34;javascript:x()&#34;&#62;a</a>'],
])('%s is shown as %s', (html, expected) => expect(safeHtml(html)).toBe(expected));
