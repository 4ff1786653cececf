import { randomUUID } from 'node:crypto';
import { DEMO_USER } from '../demo';
import type { Store } from '../store';
import { enrichLead, type LeadType, makeLead } from './made-up-leads';

export interface LeadColumn {
  id: string;
  name: string;
  display_order: number;
  column_type: string;
}

interface LeadRow {
  id: string;
  /** Milliseconds since 1970. Until then the search hasn't found this row. */
  readyAt: number;
  cells: Record<string, { value: unknown; readyAt?: number }>;
}

export interface LeadTable {
  id: string;
  name: string;
  description: string;
  type: LeadType;
  criteria: string[];
  created_at: string;
  updated_at: string;
  columns: LeadColumn[];
  rows: LeadRow[];
}

/**
 * One user's lead tables. A new table or column is complete at once, but each row and cell shows
 * only from its own time on: so it fills before the user's eyes, also across a restart, with no
 * work going on.
 */
export class LeadTables {
  private readonly name: string;
  private readonly all: Record<string, LeadTable>;

  constructor(
    private readonly store: Store,
    userId: string,
    private readonly fillMs: number,
  ) {
    this.name = `lead-tables-${userId}`;
    this.all = store.document(this.name, () => ({}));
    if (userId === DEMO_USER.id && !Object.keys(this.all).length) this.addDemo();
  }

  list(): LeadTable[] {
    return Object.values(this.all).sort((a, b) => b.updated_at.localeCompare(a.updated_at));
  }

  get(id: string): LeadTable | undefined {
    return this.list().find((table) => table.id === id);
  }

  create(
    about: Pick<LeadTable, 'name' | 'description' | 'type' | 'criteria'>,
    count: number,
    fillMs = this.fillMs,
  ): LeadTable {
    const now = new Date().toISOString();
    const columns = Object.entries(makeLead(about.type, 0)).map(([name, value], index) => ({
      id: randomUUID(),
      name,
      display_order: index,
      column_type: typeof value === 'number' ? 'number' : 'text',
    }));
    const table = {
      id: randomUUID(),
      ...about,
      created_at: now,
      updated_at: now,
      columns,
      rows: [],
    };
    this.all[table.id] = table;
    this.grow(table, count, fillMs);
    return table;
  }

  /** Finds `count` more rows. */
  grow(table: LeadTable, count: number, fillMs = this.fillMs) {
    const before = table.rows.length;
    for (let index = 0; index < count; index++) {
      const lead = makeLead(table.type, before + index, table.description);
      table.rows.push({
        id: randomUUID(),
        readyAt: Date.now() + (fillMs * (index + 1)) / count,
        cells: Object.fromEntries(
          table.columns.map((column) => [column.id, { value: lead[column.name] ?? null }]),
        ),
      });
    }
    this.touch(table);
  }

  addColumn(table: LeadTable, name: string, type: string): LeadColumn {
    const known = table.columns.find((column) => column.name === name);
    if (known) return known;
    const column = {
      id: randomUUID(),
      name,
      display_order: table.columns.length,
      column_type: type,
    };
    table.columns.push(column);
    this.touch(table);
    return column;
  }

  /** Looks up a column's value for the first `limit` rows. */
  enrich(table: LeadTable, column: LeadColumn, limit: number): number {
    const rows = table.rows.slice(0, limit);
    for (const [index, row] of rows.entries()) {
      row.cells[column.id] = {
        value: enrichLead(makeLead(table.type, index), column.name, index),
        readyAt: Date.now() + (this.fillMs * (index + 1)) / rows.length,
      };
    }
    this.touch(table);
    return rows.length;
  }

  private addDemo() {
    const description = 'Heads of RevOps at Series A–C SaaS companies in Europe';
    const criteria = ['Heads of RevOps', 'At Series A–C SaaS companies', 'In Europe'];
    this.create({ name: 'RevOps leaders in Europe', description, type: 'people', criteria }, 25, 0);
  }

  private touch(table: LeadTable) {
    table.updated_at = new Date().toISOString();
    this.store.changed(this.name);
  }
}

export function foundRows(table: LeadTable): LeadRow[] {
  return table.rows.filter((row) => row.readyAt <= Date.now());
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
  const ready: [LeadColumn, unknown][] = [];
  const loading: LeadColumn[] = [];
  for (const column of table.columns) {
    const cell = row.cells[column.id];
    if (!cell) continue;
    if ((cell.readyAt ?? 0) > Date.now()) loading.push(column);
    else ready.push([column, cell.value]);
  }
  return { ready, loading };
}
