/*
 * Stores group chats in `chat_groups` and their members in `chat_group_members`, and joins the two
 * again on reading. The methods call each other through `this`, so they have to be called on the
 * returned object and not taken off it. Some open a transaction inside another's, as removing a
 * member does when it deletes the session, so `db.transaction` has to allow nesting. Deletes find
 * transcripts through the sessions, which therefore go second.
 */
import type { Group, GroupMember } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import { groupFromRow, groupMemberFromRow } from '../row-mapping.ts';

export type GroupQueries = ReturnType<typeof groupQueries>;

/** Group chats and their members. */
export function groupQueries(db: Database) {
  return {
    insertGroup(group: Group): void {
      // The group and its first members are written together, so that a failing insert doesn't
      // leave a group with half its members.
      db.transaction(() => {
        db.run(
          `INSERT INTO chat_groups (id, owner_id, name, reply_mode, created_at, updated_at)
         VALUES (?, ?, ?, ?, ?, ?)`,
          group.id,
          group.ownerId,
          group.name,
          group.replyMode,
          group.createdAt,
          group.updatedAt,
        );
        // The member row takes the group's creation time as its own, while `joined_at` stays what
        // the member says.
        for (const member of group.members) this.addGroupMember(group.id, member, group.createdAt);
      });
    },

    /** Changes the name and who answers; members come and go one by one. */
    updateGroup(group: Group): void {
      db.run(
        'UPDATE chat_groups SET name = ?, reply_mode = ?, updated_at = ? WHERE id = ?',
        group.name,
        group.replyMode,
        group.updatedAt,
        group.id,
      );
    },

    getGroup(id: string): Group | null {
      const row = db.get('SELECT * FROM chat_groups WHERE id = ?', id);
      // Members are looked up only once the group is found; members without a group give null.
      return row ? groupFromRow(row, this.listGroupMembers(id)) : null;
    },

    /** Without an owner: everybody's. */
    listGroups(ownerId?: string): Group[] {
      // An empty owner id counts as none given, and so lists every group.
      const rows = ownerId
        ? db.all('SELECT * FROM chat_groups WHERE owner_id = ? ORDER BY created_at, id', ownerId)
        : db.all('SELECT * FROM chat_groups ORDER BY created_at, id');
      // Costs one more query for each group.
      return rows.map((row) => groupFromRow(row, this.listGroupMembers(String(row.id))));
    },

    // Members at the same position follow in order of joining, then by id, so the order is the
    // same on each call.
    listGroupMembers(groupId: string): GroupMember[] {
      return db
        .all(
          'SELECT * FROM chat_group_members WHERE group_id = ? ORDER BY position, joined_at, vorl_id',
          groupId,
        )
        .map(groupMemberFromRow);
    },

    /** The ids of the groups that the vorl is in. */
    groupsOfVorl(vorlId: string): string[] {
      return db
        .all<{ group_id: string }>(
          'SELECT group_id FROM chat_group_members WHERE vorl_id = ? ORDER BY group_id',
          vorlId,
        )
        .map((row) => row.group_id);
    },

    addGroupMember(groupId: string, member: GroupMember, createdAt = member.joinedAt): void {
      // The id is made from both ids: group "g1" and vorl "v1" give "g1:v1". Adding the same vorl
      // again meets that id and does nothing, so the first position and joining time stay.
      db.run(
        `INSERT INTO chat_group_members (id, group_id, vorl_id, position, joined_at, created_at)
       VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO NOTHING`,
        `${groupId}:${member.vorlId}`,
        groupId,
        member.vorlId,
        member.position,
        member.joinedAt,
        createdAt,
      );
    },

    /** What the member said stays in the chat. */
    removeGroupMember(groupId: string, vorlId: string): void {
      db.transaction(() => {
        this.deleteGroupSession(groupId, vorlId);
        db.run('DELETE FROM chat_group_members WHERE group_id = ? AND vorl_id = ?', groupId, vorlId);
      });
    },

    deleteGroupCascade(groupId: string): void {
      db.transaction(() => {
        // Has to run before the sessions are deleted: the inner query would find none afterwards,
        // and the transcripts would stay behind.
        db.run(
          'DELETE FROM transcripts WHERE session_id IN (SELECT id FROM sessions WHERE group_id = ?)',
          groupId,
        );
        db.run('DELETE FROM sessions WHERE group_id = ?', groupId);
        // `vorl_id` holds the id of the chat here, which for a group's messages and read marks is
        // the group's own.
        db.run('DELETE FROM messages WHERE vorl_id = ?', groupId);
        db.run('DELETE FROM chat_group_members WHERE group_id = ?', groupId);
        db.run('DELETE FROM chat_groups WHERE id = ?', groupId);
        db.run('DELETE FROM read_marks WHERE vorl_id = ?', groupId);
      });
    },

    deleteAllGroups(): void {
      db.transaction(() => {
        // The list is read in full before the first delete, so the loop isn't disturbed by the
        // rows that vanish.
        for (const group of this.listGroups()) this.deleteGroupCascade(group.id);
        // Members can arrive from another device without their group.
        db.run('DELETE FROM chat_group_members');
      });
    },

    deleteGroupSession(groupId: string, vorlId: string): void {
      db.transaction(() => {
        db.run(
          `DELETE FROM transcripts
         WHERE session_id IN (SELECT id FROM sessions WHERE group_id = ? AND vorl_id = ?)`,
          groupId,
          vorlId,
        );
        db.run('DELETE FROM sessions WHERE group_id = ? AND vorl_id = ?', groupId, vorlId);
      });
    },
  };
}
