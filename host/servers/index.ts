import type { HandlerResult } from '@/common/results'
import type { ServerChanges } from '@/host/bridge'
import { failed, reasonOf } from '@/host/ground'
import { handle } from '@/host/handlers'
import { createUserKeyStore } from '@/host/keys'
import { systemFolder } from '@/host/paths'
import { openSecretStore } from '@/platform/secrets'
import { generationServer, modelAddress } from './entered'
import { type OwnServers, ownServers, setOwnServers } from './own'

export { ownServers } from './own'

const FILE = 'servers.enc'

const originOf = (address = '') => (URL.canParse(address) ? new URL(address).origin : '')

/** A key belongs to the server it was entered for: another one never gets it. */
export function changed(before: OwnServers, changes: ServerChanges): OwnServers {
  const next: OwnServers = { ...before }
  const put = (name: keyof OwnServers, value: string) => {
    if (value) next[name] = value
    else delete next[name]
  }
  if (changes.modelAddress !== undefined) {
    put('modelAddress', modelAddress(changes.modelAddress.trim()))
    if (originOf(next.modelAddress) !== originOf(before.modelAddress)) delete next.modelKey
  }
  if (changes.modelKey !== undefined) put('modelKey', changes.modelKey.trim())
  if (changes.modelName !== undefined) put('modelName', changes.modelName.trim())
  if (changes.editingAddress !== undefined) {
    put('editingAddress', modelAddress(changes.editingAddress.trim()))
    if (originOf(next.editingAddress) !== originOf(before.editingAddress)) delete next.editingKey
  }
  if (changes.editingKey !== undefined) put('editingKey', changes.editingKey.trim())
  if (changes.generation !== undefined) put('generation', generationServer(changes.generation.trim()))
  return next
}

/** The servers that users name themselves; the key never goes back to a page. */
export async function registerServerHandlers() {
  const userData = systemFolder('userData')
  const store = createUserKeyStore(userData, openSecretStore(userData), FILE)
  handle('servers:get', () => {
    const { modelAddress = '', modelName = '', generation = '', editingAddress = '' } = ownServers()
    const { modelKey, editingKey } = ownServers()
    const keys = { hasModelKey: Boolean(modelKey), hasEditingKey: Boolean(editingKey) }
    return { modelAddress, modelName, generation, editingAddress, ...keys }
  })
  handle('servers:set', async (_sender, changes): Promise<HandlerResult> => {
    try {
      setOwnServers(changed(ownServers(), changes))
    } catch (error) {
      return failed(reasonOf(error))
    }
    try {
      await store.save({ ...ownServers() })
      return { success: true }
    } catch (error) {
      return failed(`Das gilt nur bis zum Beenden: ${reasonOf(error)}`)
    }
  })
  setOwnServers(await store.load())
}
