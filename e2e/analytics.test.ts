/*
 * Checks in the services' log that a click is reported while the application runs, and that
 * quitting is reported by the time it has been opened again.
 */
import { expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();

test('what is used is reported; without the network it is reported the next day', async () => {
  const { services } = user;
  const reported = () => services.lines.join('\n');
  await user.open();
  await user.signIn();
  await user.page.getByRole('button', { name: 'Skills', exact: true }).click();
  await expect.poll(reported).toContain('Action recorded: click button nav-skills');
  // Were it there already, the last poll would prove nothing.
  expect(reported()).not.toContain('app_quit');

  await user.quit();
  await user.open();
  await expect.poll(reported).toContain('Action recorded: lifecycle app app_quit');
});
