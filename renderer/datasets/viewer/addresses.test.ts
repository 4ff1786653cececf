import { expect, test } from 'vitest';
import { hostnameOf, safeHttpHref } from './addresses';
import { isWebAddress } from './cell';

// The ftp row shows that an address can have a name to display and still not be opened.
test.each([
  ['WWW.Acme.example/about', 'https://www.acme.example/about', 'acme.example'],
  ['http://acme.example', 'http://acme.example/', 'acme.example'],
  ['ftp://files.example/x', null, 'files.example'],
  ['javascript:alert(1)', null, ''],
  ['not a host', null, ''],
  ['', null, ''],
])('%j leads to %s and is called %j', (text, href, name) => {
  expect(safeHttpHref(text)).toBe(href);
  expect(hostnameOf(text)).toBe(name);
});

test.each([
  ['HTTPS://a.example', true],
  ['javascript:alert(1)', false],
  ['file:///x', false],
])('a cell that holds %s is a link: %s', (text, isLink) => {
  expect(isWebAddress(text)).toBe(isLink);
});
