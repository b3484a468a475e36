import { rowAccess, SharedRows } from '../sync/shared_rows.ts'
import { tick } from '../sync/tables.ts'
import { scriptFields } from './tables.ts'

const kind = 'user_script'
const rows = rowAccess({ table: 'user_script', key: 'id', fields: scriptFields })

export const sharedScripts = new SharedRows({
  kind,
  category: 'extensions',
  screens: 'userscripts',
  ...rows,
  heard: ({ userScripts, adaptations }) => {
    userScripts.store.readAgain()
    adaptations.store.adoptScripts()
    return userScripts.completeFiles()
  },
  settle(db) {
    const isLeft = `kind = '${kind}' AND id NOT IN (SELECT id FROM user_script)
      AND NOT (removed > changed AND clocks = '{}')`
    if (!db.get(`SELECT 1 FROM sync_record WHERE ${isLeft}`)) return
    db.run(tick)
    const { now = 0 } = db.get<{ now: number }>('SELECT now FROM sync_state') ?? {}
    // Otherwise it would come back on a new device once the person has removed the other one.
    db.run(
      `UPDATE sync_record SET removed = ?1, unsent = ?1, clocks = '{}', others = NULL WHERE ${isLeft}`,
      now,
    )
  },
  write(db, id, fields) {
    const [identity] = fields.source as readonly [string]
    const same = 'SELECT id FROM user_script WHERE identity = ? AND id <> ?'
    const other = db.get<{ id: string }>(same, identity, id)
    // Two devices may have given one script two ids: everywhere the same one of them stays.
    if (other && other.id > id) return
    if (other) rows.remove(db, other.id)
    rows.write(db, id, fields)
    db.run('UPDATE user_script SET draft = NULL WHERE id = ? AND draft = source', id)
  },
})
