import { readDevices, removeDevice } from '../../protocol/sync_service.ts'
import type { Core } from '../runtime/core.ts'
import { deviceId } from '../runtime/runtime.ts'
import { seal, unseal } from '../runtime/seal.ts'
import type { SyncVault } from './vault/sync_vault.ts'

interface Description {
  readonly device_name: string
  readonly platform: string
  readonly app_version: string
}

const platforms: Readonly<Record<string, string>> = { darwin: 'macos', win32: 'windows' }
const purpose = 'description of a device'

/** The devices that sync with the account. What they are called, only they can read. */
export class SyncDevices {
  readonly #core: Core
  readonly #vault: SyncVault

  constructor(core: Core, vault: SyncVault) {
    this.#core = core
    this.#vault = vault
  }

  get ownId(): string {
    return deviceId(this.#core.db())
  }

  get customName(): string | undefined {
    const sql = "SELECT value FROM installation WHERE name = 'deviceName'"
    return this.#core.db().get<{ value: string }>(sql)?.value
  }

  /** An empty one counts as none. */
  rename(name: string | undefined): void {
    const db = this.#core.db()
    if (!name) db.run("DELETE FROM installation WHERE name = 'deviceName'")
    else db.run("INSERT OR REPLACE INTO installation (name, value) VALUES ('deviceName', ?)", name)
  }

  /** A name that the person has chosen stays, whatever a run calls the device. */
  describe(deviceName: string, { key }: { readonly key: Uint8Array }): Uint8Array {
    const description: Description = {
      device_name: this.customName ?? deviceName,
      platform: platforms[process.platform] ?? process.platform,
      app_version: this.#core.options.appVersion,
    }
    return seal(Buffer.from(JSON.stringify(description)), key, purpose)
  }

  async list() {
    const { key } = await this.#vault.require()
    const devices = await this.#vault.ask(readDevices, {})
    return devices.map(({ id, description, syncedAtMs }) => {
      const opened = unseal(description, key, purpose)
      const described: Partial<Description> = opened ? JSON.parse(Buffer.from(opened).toString()) : {}
      return {
        device_id: id,
        device_name: described.device_name ?? '',
        platform: described.platform ?? '',
        app_version: described.app_version ?? '',
        last_synced_at: syncedAtMs === undefined ? '' : new Date(syncedAtMs).toISOString(),
      }
    })
  }

  async remove(id: string): Promise<void> {
    await this.#vault.ask(removeDevice, { deviceId: id })
    this.#core.db().run('DELETE FROM device_tabs WHERE id = ?', id)
  }
}
