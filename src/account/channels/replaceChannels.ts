import type { Statement } from '../../storage/database/LocalDatabase.ts';

export interface WhoseChannels {
  scopeId: string;
  serverId: string;
  accountId: string;
}

const own = 'account_scope_id = $scope';
const idsOfOwnRows = `SELECT remote_channel_id FROM channels WHERE ${own} AND remote_channel_id IS NOT NULL`;
/** What a person may do on a channel: the server's words, which are also the columns. */
export const rights = [
  'can_listen',
  'can_speak',
  'can_send_sos',
  'can_view_map',
  'can_whisper',
  'recording_allowed',
];

/**
 * Makes an account's rows match the server's answer. A row belongs to its channel by the server's id, and by its name
 * only where the channel it had is gone: otherwise somebody would pick one channel and talk on another.
 */
export function replaceChannels(
  { scopeId, serverId, accountId }: WhoseChannels,
  answer: string,
  now = Date.now(),
): Statement[] {
  const $scope = scopeId;
  return [
    {
      sql: `CREATE TEMP TABLE answer AS
        SELECT max(key) AS place, value->>'channel_id' AS id, value->>'name' AS name,
          $answer->>'policy_revision' AS policy_revision,
          coalesce(value->>'icon', '') AS icon, coalesce(value->>'colour', '') AS colour,
          ${rights.map((right) => `value->'permissions'->>'${right}' AS ${right}`).join(', ')}
        FROM json_each($answer, '$.channels') GROUP BY value->>'channel_id'`,
      bind: { $answer: answer },
    },
    { sql: 'CREATE UNIQUE INDEX temp.answer_by_id ON answer(id)' },
    {
      sql: `UPDATE channels SET remote_channel_id = answer.id FROM answer
        WHERE ${own} AND channels.name = answer.name AND answer.id NOT IN (${idsOfOwnRows})
          AND coalesce(remote_channel_id, '') NOT IN (SELECT id FROM answer)`,
      bind: { $scope },
    },
    {
      // A row that never had an id stays, unless its name is needed.
      sql: `DELETE FROM channels WHERE ${own} AND iif(remote_channel_id IS NULL,
        name IN (SELECT name FROM answer), remote_channel_id NOT IN (SELECT id FROM answer))`,
      bind: { $scope },
    },
    {
      // Two channels may have swapped their names, and no two rows can have the same one even for a moment.
      sql: `UPDATE channels SET name = char(1) || channels.id FROM answer
        WHERE ${own} AND remote_channel_id = answer.id AND channels.name <> answer.name`,
      bind: { $scope },
    },
    {
      sql: `UPDATE channels SET name = answer.name, policy_revision = answer.policy_revision, updated_at = $now,
          ${rights.map((right) => `${right} = answer.${right}`).join(', ')}
        FROM answer WHERE ${own} AND remote_channel_id = answer.id`,
      bind: { $scope, $now: now },
    },
    {
      sql: `INSERT INTO channels (account_scope_id, customer_server_id, account_id, remote_channel_id, name,
          icon, colour, ${rights.join(', ')}, policy_revision, created_at, updated_at)
        SELECT $scope, $server, $account, id, name,
          icon, colour, ${rights.join(', ')}, policy_revision, $now, $now
        FROM answer WHERE id NOT IN (${idsOfOwnRows}) ORDER BY place`,
      bind: { $scope, $server: serverId, $account: accountId, $now: now },
    },
    { sql: 'DROP TABLE answer' },
  ];
}
