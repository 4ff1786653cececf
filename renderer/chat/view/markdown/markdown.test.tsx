// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, test } from 'vitest';
import { mount } from '../../../app/page-fixture';
import { UIProvider } from '../../../app/ui-state';
import { markdownUrlTransform, parseInAppLink } from './addresses';
import { BlockSplitter } from './block-splitter';
import { Markdown } from './markdown';
import { settleTail } from './settle-tail';

/**
 * Links call `useUI`, so the text needs the provider around it. It isn't marked as growing, so
 * `Markdown` draws it whole, as one block.
 */
const drawn = (text: string) => (
  <UIProvider user={{ id: 'bench', email: '' }} send={async () => true}>
    <Markdown text={text} />
  </UIProvider>
);
const html = (text: string) => renderToStaticMarkup(drawn(text));

describe('blocks of a growing text', () => {
  // Each entry is one expected block, and joined they are the text. Some hold what looks like an
  // end but isn't: a gap between list items, or an empty line and a "#" inside a fence.
  const reply = [
    'First paragraph\nof two lines.\n\n',
    '- one\n\n- two\n\n  still two\n\n',
    '```js\na\n\n# not a heading\n```\n\n',
    '| a | b |\n|---|---|\n| 1 | 2 |\n\n',
    '# Heading\n\n',
    'Last.',
  ];

  test('end where Markdown can be cut, whatever pieces the text arrives in', () => {
    const text = reply.join('');
    expect(new BlockSplitter().split(text)).toEqual(reply);
    for (const step of [1, 7, 50]) {
      // One splitter sees the text grow, so a block settled too early in one call would still be
      // wrong in the last. The loop stops short of the full text, which the final call brings.
      const splitter = new BlockSplitter();
      for (let end = 0; end < text.length; end += step) splitter.split(text.slice(0, end));
      expect(splitter.split(text)).toEqual(reply);
    }
  });

  test('follow a text that turns out different', () => {
    const splitter = new BlockSplitter();
    splitter.split(reply.join(''));
    // The new text doesn't begin with what was settled, so the splitter must forget its blocks and
    // start over.
    expect(splitter.split('Stopped.')).toEqual(['Stopped.']);
  });

  test('cut long lists between items, and nothing gets lost', () => {
    // The lines come to 9384 characters. A cut falls at the first item more than 2000 characters
    // into a block, which gives five blocks.
    const list = Array.from({ length: 400 }, (_, i) => `${i + 1}. Company number ${i + 1}\n`);
    const blocks = new BlockSplitter().split(list.join(''));
    expect(blocks.length).toBeGreaterThan(3);
    expect(blocks.join('')).toBe(list.join(''));
    expect(blocks.every((block) => /^\d+\. /.test(block))).toBe(true);
  });
});

// Half a link keeps its label and half an image vanishes; an open mark is closed, or held back
// while nothing follows it. Unfinished table lines wait. In the last case the lone backtick stays,
// as it is inside a fence.
test.each([
  ['See [Anna Berg](https://exa', 'See Anna Berg'],
  ['See ![photo](https://exa', 'See '],
  ['A **bold wo', 'A **bold wo**'],
  ['A **', 'A '],
  ['A **bold** word', 'A **bold** word'],
  ['Run `npm te', 'Run `npm te`'],
  ['Result\n-', 'Result\n'],
  ['Here:\n| Name | Comp', 'Here:\n'],
  ['| a |\n|---|\n| 1 |\n| 2', '| a |\n|---|\n| 1 |\n'],
  ['```js\nconst a = [`x', '```js\nconst a = [`x'],
])('the unfinished end %j is drawn as %j', (written, drawn) => {
  expect(settleTail(written)).toBe(drawn);
});

describe('addresses', () => {
  // Ordinary schemes are compared without regard to case, the application's own exactly: so
  // `HTTPS:` passes unchanged and `TINDRAL:` is emptied. `#note` has no colon, hence no scheme to
  // refuse.
  test.each([
    ['HTTPS://example.com/a', 'HTTPS://example.com/a'],
    ['mailto:a@b.c', 'mailto:a@b.c'],
    ['tindral://tab/accounts', 'tindral://tab/accounts'],
    ['#note', '#note'],
    ['javascript:alert(1)', ''],
    ['data:image/png;base64,AA', ''],
    ['file:///etc/passwd', ''],
    ['TINDRAL://tab/accounts', ''],
  ])('%s becomes "%s"', (address, allowed) => {
    expect(markdownUrlTransform(address)).toBe(allowed);
  });

  test.each([
    ['tindral://tab/routines', { kind: 'tab', tab: 'routines' }],
    ['tindral://dataset/ab-12', { kind: 'dataset', id: 'ab-12' }],
    ['tindral://campaign/ab-12', { kind: 'campaign', id: 'ab-12' }],
    ['tindral://auth/callback', undefined],
    ['https://tindral.example/tab/chat', undefined],
  ])('%s leads to %o', (address, target) => {
    expect(parseInAppLink(address)).toEqual(target);
  });
});

test('a link out of the application is left to the window, whatever it leads to', () => {
  const { container } = mount(drawn('At www.acme.com, ann@acme.com or [here](report.pdf).'));
  const left: string[] = [];
  // React's handlers sit on the container, below the document, so by now `defaultPrevented` tells
  // whether a link handled the press itself. Preventing it afterwards keeps the test page from
  // navigating.
  document.addEventListener('click', (event) => {
    const { target, href } = event.target as HTMLAnchorElement;
    if (!event.defaultPrevented && target === '_blank') left.push(href);
    event.preventDefault();
  });
  for (const link of container.querySelectorAll('a')) link.click();
  // `report.pdf` has no scheme, so its link is drawn without an address and reads as an empty
  // string.
  expect(left).toEqual(['http://www.acme.com/', 'mailto:ann@acme.com', '']);
});

test('a reply can neither load an image by itself nor bring HTML', () => {
  const drawn = html('![x](https://evil.example/?q=secret)\n\n<img src="https://evil.example/b">');
  // Covers both halves: the Markdown image is a button until pressed, and the written tag is
  // escaped text.
  expect(drawn).not.toContain('<img');
  expect(drawn).toContain('Load from evil.example');
  expect(drawn).toContain('&lt;img src=');
});

test('code without a language keeps its lines, and references reach across blocks', () => {
  expect(html('```\na\n\n  b\n```')).toContain('<pre><code>a\n\n  b</code></pre>');
  // The definition stands in the last paragraph, so the link only resolves if the text is parsed
  // as a whole.
  expect(html('See [the list][1].\n\nMore.\n\n[1]: https://example.com/list')).toContain(
    'href="https://example.com/list"',
  );
});

test.each([
  [
    '- [x] Called\n- [ ] Wrote',
    'checked=""/>Called</li><li><input type="checkbox" disabled=""/>Wrote',
  ],
  ['| a |\n|--:|\n| 1 |', '<td style="text-align:right">1</td>'],
  ['At www.acme.com.', '<a href="http://www.acme.com"'],
  ['Mail ann@acme.com', '<a href="mailto:ann@acme.com"'],
  ['Said[^1]\n\n[^1]: By *Ann*', 'note-1"><p>By <em>Ann</em>'],
])('%j is set as %s', (text, drawn) => {
  expect(html(text)).toContain(drawn);
});

// Each sample is far beyond a limit of `isTangled`: 50 marks within each other, 1001 equal marks
// in a row, 100 columns. Error boundaries don't catch in static rendering, so a pass shows that
// the check came before parsing.
test.each([
  ['quotes', '>'.repeat(4_000)],
  ['lists', '- '.repeat(3_000)],
  ['emphasis', '**'.repeat(3_000)],
  ['columns', `|a|\n${'|-'.repeat(2_000)}|\n`],
])('endless %s are drawn as they were written', (_, tangle) => {
  expect(html(`${tangle}and so on`)).toMatch(/<p class="[^"]*plain/);
});
