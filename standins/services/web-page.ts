/*
 * Answers a path of the web application with a short page: the first entry of `pages` whose
 * pattern matches gives the text, and a path without one gets a general text and status 404.
 */
import type { Reply } from './http';
import { shell } from './page';

/** The web application has no stand-in: links to it end on a page that says so. */
export function webPage(path: string): Reply {
  const page = pages.find(({ at }) => at.test(path));
  const [heading, text] = page?.says ?? [
    'Nothing here',
    'The web application isn’t part of the local services.',
  ];
  return {
    status: page ? 200 : 404,
    body: shell('Tindral', `<h1>${heading}</h1>\n<p class="lead">${text}</p>`),
  };
}

/**
 * The dataset pattern has no end mark, so /datasets/7 matches; the others want the whole path, and
 * /privacy/ with its last slash gives 404. `as const` keeps each `says` a pair of heading and
 * text, not a list of any length.
 */
const pages = [
  {
    at: /^\/datasets\//,
    says: ['Your dataset is in the app', 'Open Tindral Assistant, then Accounts and Datasets.'],
  },
  {
    at: /^\/privacy$/,
    says: [
      'Privacy',
      'You are using local services: your data stays on this machine, except for what goes to the model API if you have set a key for it. The privacy policy of the hosted product stands on its own website.',
    ],
  },
  {
    at: /^\/terms$/,
    says: [
      'Terms of use',
      'You are using local services, made for development and trying things out. The terms of the hosted product stand on its own website.',
    ],
  },
  {
    at: /^\/community$/,
    says: [
      'Community',
      'You are using local services. People who use the hosted product meet in its Slack community, where they help each other and tell us what they miss.',
    ],
  },
] as const;
