import { randomUUID } from 'node:crypto';
import { DEMO_USER } from '../demo';
import type { Store } from '../store';
import { demoLeadTables } from './demo-lead-tables';
import { enrichLead, type LeadType, makeLead } from './made-up-leads';

interface LeadColumn {
  id: string;
  name: string;
  display_order: number;
  column_type: string;
}

export interface LeadRow {
  /** The table's id and the row's number. */
  id: string;
  /** Milliseconds since 1970. Until then the search hasn't found this row. */
  readyAt: number;
  cells: Record<string, unknown>;
  /** Columns that are still being looked up, and until when. */
  loading?: Record<string, number>;
}

export interface LeadTable {
  id: string;
  name: string;
  description: string;
  type: LeadType;
  /** None when it came from a file. */
  criteria: string[];
  /** Which of the made-up leads this search finds first. */
  firstLead: number;
  created_at: string;
  updated_at: string;
  columns: LeadColumn[];
  rows: LeadRow[];
}

type About = Pick<LeadTable, 'name' | 'description' | 'type' | 'criteria'>;

/** The rows of a file, as an import takes them over. */
export interface Sheet {
  columns: string[];
  rows: string[][];
}

/**
 * One user's lead tables. A new table or column is complete at once, but each row and cell shows
 * only from its own time on: so it fills before the user's eyes, also across a restart, with no
 * work going on.
 */
export class LeadTables {
  private readonly indexName: string;
  private readonly index: { ids: string[] };

  constructor(
    private readonly store: Store,
    userId: string,
    private readonly fillMs: number,
  ) {
    this.indexName = `lead-table-index-${userId}`;
    this.index = store.document(this.indexName, () => ({ ids: [] }));
    if (userId === DEMO_USER.id && this.index.ids.length === 0) this.addDemo();
  }

  list(): LeadTable[] {
    return this.index.ids
      .map((id) => this.read(id))
      .sort((a, b) => b.updated_at.localeCompare(a.updated_at));
  }

  get(id: string): LeadTable | undefined {
    return this.index.ids.includes(id) ? this.read(id) : undefined;
  }

  findRow(id: string): { table: LeadTable; row: LeadRow; number: number } | undefined {
    const table = this.get(id.slice(0, 36));
    const number = Number(id.slice(37));
    const row = table?.rows[number];
    return table && row?.id === id ? { table, row, number } : undefined;
  }

  /** Searches for `count` leads that fit. */
  create(about: About, count: number, fillMs = this.fillMs): LeadTable {
    const columns = Object.entries(makeLead(about.type, 0)).map(([name, value]) => ({
      name,
      type: typeof value === 'number' ? 'number' : 'text',
    }));
    const table = this.add(about, columns);
    this.grow(table, count, fillMs);
    return table;
  }

  /** Takes over the first `count` rows of a file, with the file's own columns. */
  import(about: About, { columns, rows }: Sheet, count: number): LeadTable {
    const table = this.add(
      about,
      distinct(columns.map((name, index) => name || `Column ${index + 1}`)).map((name) => ({
        name,
        type: 'text',
      })),
    );
    this.append(
      table,
      rows
        .slice(0, count)
        .map((cells) =>
          Object.fromEntries(table.columns.map(({ id }, index) => [id, cells[index] || null])),
        ),
    );
    return table;
  }

  /** Finds `count` more rows. */
  grow(table: LeadTable, count: number, fillMs = this.fillMs) {
    const wishes = table.criteria.join(' ') || table.description;
    const first = table.rows.length;
    const found = Array.from({ length: count }, (_, index) => {
      const number = table.firstLead + first + index;
      const lead = makeLead(table.type, number, wishes);
      return Object.fromEntries(
        table.columns.map(({ id, name }) => [id, lead[name] ?? enrichLead(lead, name, number)]),
      );
    });
    this.append(table, found, fillMs);
  }

  addColumn(table: LeadTable, name: string, type: string): LeadColumn {
    const known = table.columns.find((column) => column.name === name);
    if (known) return known;
    const column = newColumn(name, type, table.columns.length);
    table.columns.push(column);
    this.touch(table);
    return column;
  }

  /** Looks up what the first `limit` rows lack in a column. */
  enrich(table: LeadTable, column: LeadColumn, limit: number): number {
    const wanting = table.rows
      .slice(0, limit)
      .map((row, number) => ({ row, number }))
      .filter(({ row }) =>
        [undefined, null, '', 'Unknown'].includes(row.cells[column.id] as string),
      );
    const now = Date.now();
    for (const [index, { row, number }] of wanting.entries()) {
      const known = Object.fromEntries(table.columns.map(({ id, name }) => [name, row.cells[id]]));
      row.cells[column.id] = enrichLead(known, column.name, number);
      row.loading = {
        ...row.loading,
        [column.id]: now + (this.fillMs * (index + 1)) / wanting.length,
      };
    }
    this.touch(table);
    return wanting.length;
  }

  private read(id: string): LeadTable {
    return this.store.document<LeadTable>(documentOf(id), () => {
      throw new Error(`The lead table ${id} is missing from the stored data`);
    });
  }

  private add(about: About, columns: { name: string; type: string }[]): LeadTable {
    const now = new Date().toISOString();
    const id = randomUUID();
    const table = this.store.document<LeadTable>(documentOf(id), () => ({
      id,
      ...about,
      firstLead: (this.index.ids.length * 25) % 150,
      created_at: now,
      updated_at: now,
      columns: columns.map(({ name, type }, index) => newColumn(name, type, index)),
      rows: [],
    }));
    this.index.ids.push(id);
    this.store.changed(this.indexName);
    return table;
  }

  private append(table: LeadTable, found: LeadRow['cells'][], fillMs = this.fillMs) {
    const first = table.rows.length;
    const now = Date.now();
    for (const [index, cells] of found.entries()) {
      const readyAt = now + (fillMs * (index + 1)) / found.length;
      table.rows.push({ id: `${table.id}-${first + index}`, readyAt, cells });
    }
    this.touch(table);
  }

  private addDemo() {
    for (const { count, hoursAgo, withEmails, ...about } of demoLeadTables()) {
      const table = this.create(about, count, 0);
      if (withEmails) this.addEmails(table);
      const time = new Date(Date.now() - hoursAgo * 3_600_000).toISOString();
      Object.assign(table, { created_at: time, updated_at: time });
    }
  }

  /** As a file might bring them: one is missing, and one only looks like an address. */
  private addEmails(table: LeadTable) {
    const { id, name } = this.addColumn(table, 'Email', 'text');
    for (const [number, row] of table.rows.entries()) {
      const known = Object.fromEntries(table.columns.map((one) => [one.name, row.cells[one.id]]));
      const email = enrichLead(known, name, 0);
      row.cells[id] = number === 7 ? null : number === 15 ? 'n/a' : email;
    }
  }

  private touch(table: LeadTable) {
    table.updated_at = new Date().toISOString();
    this.store.changed(documentOf(table.id));
  }
}

const documentOf = (id: string) => `lead-table-${id}`;

function newColumn(name: string, type: string, display_order: number): LeadColumn {
  const column_type = /e-?mail/i.test(name) ? 'email' : type;
  return { id: randomUUID(), name, display_order, column_type };
}

export function foundRows(table: LeadTable): LeadRow[] {
  const now = Date.now();
  return table.rows.filter((row) => row.readyAt <= now);
}

export function tableStatus(table: LeadTable) {
  const found = foundRows(table).length;
  const total = table.rows.length;
  return {
    status: found < total ? 'generating' : total ? 'completed' : 'completed_no_results',
    found,
    // A search looks at more candidates than it keeps.
    analyzed: found * 4,
    completion: total ? Math.round((found / total) * 100) : 100,
  };
}

/** A row's cells by column, and which of them are still being looked up. */
export function readCells(table: LeadTable, row: LeadRow) {
  const now = Date.now();
  const ready: [LeadColumn, unknown][] = [];
  const loading: LeadColumn[] = [];
  for (const column of table.columns) {
    if ((row.loading?.[column.id] ?? 0) > now) loading.push(column);
    else if (column.id in row.cells) ready.push([column, row.cells[column.id]]);
  }
  return { ready, loading };
}

/** Cells are read and mapped by their column's name: a second "E-mail" becomes "E-mail 2". */
function distinct(names: string[]): string[] {
  const taken = new Set(names);
  return names.map((name, index) => {
    if (names.indexOf(name) === index) return name;
    let number = 2;
    while (taken.has(`${name} ${number}`)) number++;
    taken.add(`${name} ${number}`);
    return `${name} ${number}`;
  });
}
