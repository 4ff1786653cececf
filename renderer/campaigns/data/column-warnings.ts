/*
 * Compares the merge fields of a message with the column names of a dataset and answers with
 * warnings as plain data, without stopping anything itself. Each field found by extractVariables
 * is widened to the spellings accepted for it, and one hit among the columns is enough. Whether
 * there is an address column at all is a separate and looser check.
 */
import type { CampaignChannel } from './records';
import { extractVariables } from './variables';

/** The names under which datasets have what a merge field asks for. */
const VARIABLE_COLUMN_MAP = new Map([
  ['first_name', ['first_name', 'first name', 'firstname', 'given name']],
  ['last_name', ['last_name', 'last name', 'lastname', 'surname', 'family name']],
  ['name', ['name', 'full name', 'full_name', 'fullname']],
  ['company', ['company', 'company name', 'company_name', 'organization', 'org']],
  ['title', ['title', 'job title', 'job_title', 'position', 'role']],
  ['email', ['email', 'email address', 'email_address', 'e-mail']],
  ['city', ['city', 'location', 'metro', 'metro area']],
  ['role', ['role', 'title', 'job title', 'position']],
  ['linkedin_url', ['linkedin_url', 'linkedin', 'linkedin url', 'profile url']],
]);

const PROFILE_COLUMNS = ['linkedin_url', 'linkedin', 'profile url', 'linkedin url'];

export interface EnrollmentWarning {
  variable: string;
  type: 'missing_column' | 'missing_linkedin_url';
  message: string;
}

/** Without addresses nobody can be enrolled, whatever else is mapped. */
export function lacksAddresses(columns: string[], channel: CampaignChannel = 'email'): boolean {
  // Matches anywhere in the name, so "Work E-mail" counts here, while the field "email" below
  // accepts only the spellings in its list.
  return channel === 'email' && !columns.some((name) => /e-?mail/i.test(name));
}

/** Which merge fields of a message no column of a dataset seems to hold. */
export function validateEnrollmentVariables(
  templateSubject: string,
  templateBody: string,
  datasetColumns: string[],
  channel: CampaignChannel = 'email',
): EnrollmentWarning[] {
  const variables = extractVariables(`${templateSubject} ${templateBody}`);
  if (variables.length === 0) return [];
  // The listed spellings are lower case, so " First Name " is found as "first name". Spaces and
  // underscores inside a name stay as they are, which is why the map lists both forms.
  const columns = new Set(datasetColumns.map((name) => name.trim().toLowerCase()));
  const warnings: EnrollmentWarning[] = [];
  if (channel === 'linkedin' && !PROFILE_COLUMNS.some((name) => columns.has(name))) {
    warnings.push({
      variable: 'linkedin_url',
      type: 'missing_linkedin_url',
      message: 'No LinkedIn URL column found. Recipients without a URL will be skipped.',
    });
  }
  for (const variable of variables) {
    const known = VARIABLE_COLUMN_MAP.get(variable);
    const names = known ?? [variable.toLowerCase()];
    // The sender's name is not about the recipient, so no column is expected for it.
    if (variable === 'sender_name' || names.some((name) => columns.has(name))) continue;
    const what = known
      ? `No column for "{{${variable}}}" (expected: ${known.slice(0, 3).join(', ')}).`
      : `No column matches "{{${variable}}}".`;
    const message = `${what} Recipients will show a blank value.`;
    warnings.push({ variable, type: 'missing_column', message });
  }
  return warnings;
}
