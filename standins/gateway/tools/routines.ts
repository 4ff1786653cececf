/*
 * Offers the model a tool that reads the scheduled jobs from the state folder and answers with the
 * same routines as JSON text and as a value to show.
 */
import { jobsFile, readJobs } from '../cron-jobs';
import type { AgentTool } from './tool';

export const listRoutines: AgentTool = {
  name: 'list_routines',
  description:
    'Lists what is scheduled to run by itself, each with its cron expression. It changes nothing.',
  prepare: (_input, { stateDir }) => ({
    args: {},
    run: async () => {
      // Read inside run, so the list is as fresh as the call.
      const jobs = readJobs(jobsFile(stateDir));
      const routines = jobs.map(({ name, description, enabled, schedule, payload }) => ({
        name: name.replace(/^Tindral Routine: /, ''),
        description,
        enabled,
        schedule: schedule.expr,
        prompt: payload.text,
      }));
      return { text: JSON.stringify({ routines }), shown: { routines } };
    },
  }),
};
