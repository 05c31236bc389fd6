/*
 * Brings a file of any age to the table layout below. migrate puts tables without an account scope
 * aside, and ensureCompatible creates missing tables, then missing columns, then indexes. migrate
 * has to come first: ensureCompatible would give an old channels table the column account_scope_id
 * with its default, and the table would no longer be recognised as unscoped. Both can run again on
 * a finished file without changing it.
 */
import type { Connection } from './sqlite.ts';

/**
 * One column or constraint a line. A column that is added here also reaches the tables of existing files. Moments are
 * milliseconds since 1970, and a flag is 0 or 1.
 */
const tables: Readonly<Record<string, string>> = {
  customer_servers: `
    id TEXT PRIMARY KEY,
    display_name TEXT NOT NULL,
    api_base_url TEXT NOT NULL,
    rtc_signaling_url TEXT NOT NULL,
    customer_id TEXT,
    server_fingerprint_hash TEXT,
    policy_revision INTEGER NOT NULL DEFAULT 0,
    status TEXT NOT NULL DEFAULT 'active',
    last_verified_bootstrap_at INTEGER,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL`,
  accounts: `
    id TEXT PRIMARY KEY,
    customer_server_id TEXT NOT NULL,
    customer_id TEXT,
    user_id TEXT,
    device_id_hash TEXT,
    display_name TEXT NOT NULL,
    auth_mode TEXT NOT NULL,
    approval_status TEXT NOT NULL,
    reason_code TEXT,
    profile_revision INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    revoked_at INTEGER,
    deleted_at INTEGER,
    FOREIGN KEY (customer_server_id) REFERENCES customer_servers(id) ON DELETE CASCADE`,
  account_sessions: `
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    access_token_ref TEXT,
    refresh_token_ref TEXT,
    rtc_admission_token_ref TEXT,
    session_expires_at INTEGER,
    last_refreshed_at INTEGER,
    revoked_at INTEGER,
    created_at INTEGER NOT NULL,
    FOREIGN KEY (account_id) REFERENCES accounts(id) ON DELETE CASCADE`,
  customer_branding: `
    id TEXT PRIMARY KEY,
    customer_server_id TEXT NOT NULL,
    account_id TEXT,
    policy_revision INTEGER NOT NULL DEFAULT 0,
    display_name TEXT,
    primary_color TEXT,
    logo_asset_id TEXT,
    terms_url TEXT,
    integrity_sha256 TEXT,
    updated_at INTEGER NOT NULL,
    FOREIGN KEY (customer_server_id) REFERENCES customer_servers(id) ON DELETE CASCADE`,
  asset_cache: `
    id TEXT PRIMARY KEY,
    customer_server_id TEXT NOT NULL,
    account_id TEXT,
    asset_kind TEXT NOT NULL,
    local_uri TEXT NOT NULL,
    source_uri_hash TEXT,
    sha256 TEXT NOT NULL,
    size_bytes INTEGER NOT NULL DEFAULT 0,
    expires_at INTEGER,
    status TEXT NOT NULL DEFAULT 'valid',
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    FOREIGN KEY (customer_server_id) REFERENCES customer_servers(id) ON DELETE CASCADE`,
  user_profile: `
    account_id TEXT PRIMARY KEY,
    display_name TEXT NOT NULL,
    branch_id TEXT,
    department_id TEXT,
    locale TEXT,
    timezone TEXT,
    profile_revision INTEGER NOT NULL DEFAULT 0,
    updated_at INTEGER NOT NULL,
    FOREIGN KEY (account_id) REFERENCES accounts(id) ON DELETE CASCADE`,
  user_preferences: `
    account_id TEXT NOT NULL,
    preference_key TEXT NOT NULL,
    value_json TEXT NOT NULL,
    locked_by_policy INTEGER NOT NULL DEFAULT 0,
    policy_revision INTEGER NOT NULL DEFAULT 0,
    synced_at INTEGER,
    updated_at INTEGER NOT NULL,
    PRIMARY KEY (account_id, preference_key),
    FOREIGN KEY (account_id) REFERENCES accounts(id) ON DELETE CASCADE`,
  channels: `
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account_scope_id TEXT NOT NULL DEFAULT 'legacy_single_account',
    customer_server_id TEXT NOT NULL DEFAULT 'legacy_single_account',
    account_id TEXT NOT NULL DEFAULT 'legacy_single_account',
    remote_channel_id TEXT,
    name TEXT NOT NULL,
    policy_revision INTEGER NOT NULL DEFAULT 0,
    can_listen INTEGER NOT NULL DEFAULT 0,
    can_speak INTEGER NOT NULL DEFAULT 0,
    can_send_sos INTEGER NOT NULL DEFAULT 0,
    can_view_map INTEGER NOT NULL DEFAULT 0,
    can_whisper INTEGER NOT NULL DEFAULT 0,
    recording_allowed INTEGER NOT NULL DEFAULT 0,
    icon TEXT NOT NULL DEFAULT '',
    colour TEXT NOT NULL DEFAULT '',
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    deleted_at INTEGER`,
  channel_permissions: `
    account_id TEXT NOT NULL,
    channel_id INTEGER NOT NULL,
    can_listen INTEGER NOT NULL DEFAULT 0,
    can_speak INTEGER NOT NULL DEFAULT 0,
    can_send_sos INTEGER NOT NULL DEFAULT 0,
    can_view_map INTEGER NOT NULL DEFAULT 0,
    can_whisper INTEGER NOT NULL DEFAULT 0,
    recording_allowed INTEGER NOT NULL DEFAULT 0,
    policy_revision INTEGER NOT NULL DEFAULT 0,
    updated_at INTEGER NOT NULL,
    PRIMARY KEY (account_id, channel_id),
    FOREIGN KEY (channel_id) REFERENCES channels(id) ON DELETE CASCADE`,
  quick_messages: `
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    channel_id INTEGER NOT NULL,
    text TEXT NOT NULL,
    sort_order INTEGER NOT NULL DEFAULT 0,
    schema_scope_version INTEGER NOT NULL DEFAULT 2,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    FOREIGN KEY (channel_id) REFERENCES channels(id) ON DELETE CASCADE`,
  notices: `
    customer_server_id TEXT NOT NULL DEFAULT 'legacy_single_account',
    account_id TEXT NOT NULL DEFAULT 'legacy_single_account',
    account_scope_id TEXT NOT NULL DEFAULT 'legacy_single_account',
    uniqueId TEXT NOT NULL,
    title TEXT NOT NULL,
    description TEXT NOT NULL,
    customLink TEXT,
    read INTEGER NOT NULL DEFAULT 0,
    show_style TEXT NOT NULL DEFAULT 'once',
    show_times INTEGER NOT NULL DEFAULT 1,
    show_every_minutes INTEGER NOT NULL DEFAULT 0,
    shown_count INTEGER NOT NULL DEFAULT 0,
    last_shown_at INTEGER,
    cleared_at INTEGER,
    system_name TEXT,
    author TEXT,
    priority TEXT NOT NULL DEFAULT 'normal',
    speak_requested INTEGER NOT NULL DEFAULT 0,
    server_speech INTEGER NOT NULL DEFAULT 0,
    origin TEXT NOT NULL DEFAULT 'owner',
    severity TEXT NOT NULL DEFAULT 'info',
    integrity_sha256 TEXT,
    policy_revision INTEGER NOT NULL DEFAULT 0,
    received_at INTEGER NOT NULL,
    starts_at INTEGER,
    expires_at INTEGER,
    PRIMARY KEY (account_scope_id, uniqueId)`,
  offline_outbox: `
    id TEXT PRIMARY KEY,
    customer_server_id TEXT NOT NULL,
    account_id TEXT NOT NULL,
    active_account_id_at_enqueue TEXT NOT NULL,
    kind TEXT NOT NULL,
    endpoint_path TEXT NOT NULL,
    payload_json TEXT NOT NULL,
    idempotency_key TEXT NOT NULL UNIQUE,
    expires_at INTEGER NOT NULL,
    retry_count INTEGER NOT NULL DEFAULT 0,
    status TEXT NOT NULL DEFAULT 'pending',
    created_at INTEGER NOT NULL,
    last_attempted_at INTEGER`,
  sync_state: `
    account_id TEXT NOT NULL,
    resource TEXT NOT NULL,
    cursor TEXT,
    policy_revision INTEGER NOT NULL DEFAULT 0,
    last_synced_at INTEGER,
    PRIMARY KEY (account_id, resource),
    FOREIGN KEY (account_id) REFERENCES accounts(id) ON DELETE CASCADE`,
  paired_accessories: `
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    accessory_kind TEXT NOT NULL,
    display_name TEXT,
    public_key_ref TEXT,
    state_json TEXT,
    paired_at INTEGER NOT NULL,
    revoked_at INTEGER,
    FOREIGN KEY (account_id) REFERENCES accounts(id) ON DELETE CASCADE`,
};

/**
 * Each entry is what follows the word CREATE. An index is recognised by its name alone, so a new
 * definition under an old name does not reach files that have the old one. The unique index allows
 * a channel name once in each account scope, also counting rows with deleted_at set, and it can't
 * be created over rows that break this.
 */
const indexes = [
  'INDEX idx_accounts_scope ON accounts(customer_server_id, customer_id, user_id)',
  'INDEX idx_asset_cache_scope ON asset_cache(customer_server_id, account_id, asset_kind)',
  'UNIQUE INDEX idx_channels_scope_name ON channels(account_scope_id, name)',
  'INDEX idx_channels_remote ON channels(customer_server_id, account_id, remote_channel_id)',
  'INDEX idx_cqm_channel_id ON quick_messages(channel_id)',
  'INDEX idx_cqm_channel_sort ON quick_messages(channel_id, sort_order)',
  'INDEX idx_notices_scope_read ON notices(customer_server_id, account_id, read)',
  'INDEX idx_offline_outbox_scope ON offline_outbox(customer_server_id, account_id, status, expires_at)',
];

/**
 * Nothing here begins a transaction or sets user_version. Both are left to the caller.
 */
export const LocalDatabaseSchema = {
  /** Creates whatever is missing. */
  ensureCompatible(db: Connection): void {
    for (const [table, lines] of Object.entries(tables)) {
      // For a table that exists this does nothing, however old its columns are. That is why its
      // lines are then looked at one by one.
      db.exec(`CREATE TABLE IF NOT EXISTS ${table} (${lines})`);
      // Splits only at a comma that ends a line, so PRIMARY KEY (account_id, resource) stays in
      // one piece. Two columns on one line would be taken for one, and the second would not be
      // noticed as missing.
      for (const line of lines.trim().split(/,\n\s*/)) addColumnIfMissing(db, table, line);
    }
    // Has to wait for the columns: idx_channels_remote needs remote_channel_id, which an older
    // table may only just have received. Only the first INDEX is replaced, so 'UNIQUE INDEX
    // idx_channels_scope_name' becomes 'UNIQUE INDEX IF NOT EXISTS idx_channels_scope_name'.
    for (const index of indexes) db.exec(`CREATE ${index.replace('INDEX', 'INDEX IF NOT EXISTS')}`);
  },

  /** Rows that were written before accounts were kept apart belong to nobody we know. They are put aside. */
  migrate(db: Connection): void {
    if (isUnscoped(db, 'channels')) {
      // The channels go first. When they are renamed, SQLite lets the foreign key of
      // quick_messages follow to the legacy table, so deleting a new channel with the same id does
      // not take old texts along.
      quarantineLegacyTable(db, 'channels');
      // Its rows point at those channels.
      quarantineLegacyTable(db, 'quick_messages');
    }
    // Judged separately from the channels, as a file may have one table scoped and the other not.
    if (isUnscoped(db, 'notices')) quarantineLegacyTable(db, 'notices');
  },

  tableExists: (db: Connection, table: string): boolean =>
    db.selectValue("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", [table]) !== undefined,

  // SQLite ignores case in column names, so this has to as well, or a column spelt differently
  // would be added again and fail. A table that does not exist has no columns, which gives false.
  columnExists: (db: Connection, table: string, column: string): boolean =>
    db.selectValue('SELECT 1 FROM pragma_table_info(?) WHERE name = ? COLLATE NOCASE', [table, column]) !==
    undefined,
};

/**
 * Works on one line of the definitions above. 'received_at INTEGER NOT NULL' gets DEFAULT 0 when
 * it is added, because SQLite takes a new NOT NULL column only with a default; a line with its own
 * default goes in unchanged. A column that joins a table later can't be UNIQUE or a primary key,
 * which ADD COLUMN refuses.
 */
function addColumnIfMissing(db: Connection, table: string, line: string): void {
  // The first word is the column's name, or the start of a constraint: 'icon TEXT NOT NULL' gives
  // icon.
  const [column = ''] = line.split(' ');
  // Constraints can't be added to an existing table, so they count only when it is created. A line
  // that starts with another constraint word, such as CHECK, would be taken for a column unless it
  // is listed here.
  const isConstraint = column === 'PRIMARY' || column === 'FOREIGN';
  if (isConstraint || LocalDatabaseSchema.columnExists(db, table, column)) return;
  // The rows that are there already need a value.
  db.exec(`ALTER TABLE ${table} ADD COLUMN ${line.replace(/ NOT NULL$/, ' NOT NULL DEFAULT 0')}`);
}

function isUnscoped(db: Connection, table: string): boolean {
  const { tableExists, columnExists } = LocalDatabaseSchema;
  // Both questions are needed: a table that is not there lacks the column too, but has nothing to
  // put aside.
  return tableExists(db, table) && !columnExists(db, table, 'account_scope_id');
}

/**
 * Afterwards no table has this name, and ensureCompatible can create it afresh. The name goes into
 * the SQL text as it is, so it has to be a fixed one from this code.
 */
function quarantineLegacyTable(db: Connection, table: string): void {
  // quick_messages gets here because of what channels looks like, so it may not exist itself.
  if (!LocalDatabaseSchema.tableExists(db, table)) return;
  const legacy = `legacy_${table}_v1`;
  // The name is taken, so a rename would fail. What was put aside first stays, and the rows of the
  // current table are deleted with it.
  if (LocalDatabaseSchema.tableExists(db, legacy)) {
    db.exec(`DROP TABLE ${table}`);
    return;
  }
  // An index keeps its name, and the new table would go without.
  const named = "SELECT name FROM sqlite_master WHERE type = 'index' AND tbl_name = ? AND sql IS NOT NULL";
  // Indexes without sql belong to a UNIQUE or PRIMARY KEY of the table. SQLite does not let them
  // be dropped, so the query leaves them out.
  for (const index of db.selectValues(named, [table])) db.exec(`DROP INDEX "${index}"`);
  db.exec(`ALTER TABLE ${table} RENAME TO ${legacy}`);
}
