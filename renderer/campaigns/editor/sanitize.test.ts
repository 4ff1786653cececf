// @vitest-environment jsdom
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { EmailPreview } from './email-preview';
import { linkAddress, sanitize } from './sanitize';

// What is allowed comes out unchanged. Attributes such as style and onclick go while their element
// stays; a table's tags go but its text stays, and a script goes with its content. A link with a
// refused address keeps its text and loses the href: "host:80/x" is one, since "host:" reads as a
// scheme.
test.each([
  ['<h2>Hi</h2><p><u>a</u> <s>b</s><br></p><hr>', '<h2>Hi</h2><p><u>a</u> <s>b</s><br></p><hr>'],
  [
    '<div><b>a</b><span class="x" style="color:red">b</span></div>',
    '<div><b>a</b><span>b</span></div>',
  ],
  ['<p onclick="x()" data-x="1" aria-label="y">a</p>', '<p>a</p>'],
  ['<img src=x onerror=alert(1)><table><tr><td>a</td></tr></table><script>x()</script>', 'a'],
  [
    '<a href="https://x.example" target="_blank" rel="noopener noreferrer">a</a>',
    '<a href="https://x.example" rel="noopener noreferrer">a</a>',
  ],
  ['<a href="MAILTO:a@b.c">a</a>', '<a href="MAILTO:a@b.c">a</a>'],
  ['<a href="{{linkedin_url}}">a</a>', '<a href="{{linkedin_url}}">a</a>'],
  ['<a href="java\nscript:alert(1)">a</a>', '<a>a</a>'],
  ['<a href=" javascript:alert(1)">a</a>', '<a>a</a>'],
  ['<a href="data:text/html,x">a</a><a href="host:80/x">b</a>', '<a>a</a><a>b</a>'],
])('%s becomes %s', (html, expected) => expect(sanitize(html)).toBe(expected));

// Blanks around are cut and a bare host gets https, even with a port. An address that has its
// scheme stays as it is, http included, and so does a merge field.
test.each([
  [' example.com/x ', 'https://example.com/x'],
  ['localhost.example:8080', 'https://localhost.example:8080'],
  ['http://example.com', 'http://example.com'],
  ['ada@example.com', 'mailto:ada@example.com'],
  ['mailto:ada@example.com', 'mailto:ada@example.com'],
  ['{{linkedin_url}}', '{{linkedin_url}}'],
])('the link %j leads to %s', (typed, expected) => expect(linkAddress(typed)).toBe(expected));

// The pattern is anchored at both ends, so any leftover of the image would fail it. The div's
// attributes are left open, and the link must have its address as title and no href.
test('a preview runs nothing and leads nowhere', () => {
  const html = '<img src=x onerror=x()><a href="https://x.example">a</a>';
  expect(renderToStaticMarkup(createElement(EmailPreview, { html }))).toMatch(
    /^<div[^>]*><a title="https:\/\/x.example">a<\/a><\/div>$/,
  );
});
