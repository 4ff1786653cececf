import { request, sig } from './define';

/** A first-degree LinkedIn connection of the user. */
export interface NetworkConnection {
  id: string;
  full_name: string;
  /** These four are empty when LinkedIn doesn't tell them. */
  title: string;
  company: string;
  email: string;
  linkedin_url: string;
  /** A date, possibly with a time behind it; may be empty. */
  connected_on: string;
}

/** What an import of LinkedIn's data export did. */
export interface NetworkImportResult {
  /** How many connections are new. */
  imported_count: number;
  /** How many were known already, and are up to date now. */
  skipped_count: number;
}

/** One fact about an account, as the backend records it. */
export interface AccountEvent {
  event_type: string;
  /** Where it happened, such as "linkedin" or "manual". */
  source_system: string;
  /** The writer's own key of this fact: a batch that is sent again carries the same keys. */
  source_record_id: string;
  occurred_at?: string;
  payload: Record<string, unknown>;
  /** The account, when the writer knows it; else the backend finds it by the identifiers. */
  entity_id?: string;
  identifiers: EventIdentifier[];
}

export interface EventIdentifier {
  type: string;
  value: string;
}

/** How many contacts were taken, and why none was. */
export interface SavedContacts {
  saved: number;
  reason?: string;
}

export const accounts = {
  saveContacts: request('save-contacts', sig<(data: unknown) => SavedContacts>()),
};
