import type { Reply } from './http';
import { shell } from './sign-in/consent-page';

/** Links to the web application, which has no stand-in, end on a page that says where to look. */
export function webPage(path: string): Reply {
  const isDataset = path.startsWith('/datasets/');
  const html = isDataset
    ? `<h1>Your dataset is in the app</h1>
       <p class="lead">Open Tindral Assistant, then Accounts and Datasets.</p>`
    : `<h1>Nothing here</h1>
       <p class="lead">The web application isn’t part of the local services.</p>`;
  return { status: isDataset ? 200 : 404, body: shell('Tindral', html) };
}
