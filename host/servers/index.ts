import { pasted } from '@/common/basics'
import type { HandlerResult } from '@/common/results'
import type { ServerChanges } from '@/host/bridge'
import { failed, reasonOf } from '@/host/ground'
import { handle } from '@/host/handlers'
import { createUserKeyStore } from '@/host/keys'
import { systemFolder } from '@/host/paths'
import { openSecretStore } from '@/platform/secrets'
import { generationServer, modelAddress } from './entered'
import { type OwnServers, ownServers, setOwnServers } from './own'

export { modelAddress as serverAddress } from './entered'
export { ownServers } from './own'

const FILE = 'servers.enc'

/** Servers of the net, each with the key that was entered for it. */
const KEYED = [
  ['modelAddress', 'modelKey'],
  ['editingAddress', 'editingKey'],
  ['gatewayAddress', 'gatewayKey'],
  ['pcAddress', 'pcKey'],
] as const

const { env } = process
const originOf = (address = '') => (URL.canParse(address) ? new URL(address).origin : '')

/** A key belongs to its server, or to the first one that is named after it: no other ever gets it. */
export function changed(before: OwnServers, changes: ServerChanges): OwnServers {
  const next: OwnServers = { ...before }
  const put = (name: keyof OwnServers, value: string) => {
    if (value) next[name] = value
    else delete next[name]
  }
  for (const [address, key] of KEYED) {
    const named = changes[address]
    if (named !== undefined) put(address, modelAddress(named))
    // A key may have been entered for the one that the environment names.
    const known = before[address] ?? (address === 'modelAddress' && (env.QWEN_BASE_URL || env.BASE_URL))
    if (named !== undefined && known && originOf(next[address]) !== originOf(known)) delete next[key]
    const entered = changes[key]
    if (entered !== undefined) put(key, pasted(entered))
  }
  if (changes.modelName !== undefined) put('modelName', changes.modelName.trim())
  if (changes.generation !== undefined) put('generation', generationServer(changes.generation))
  return next
}

/** The servers that users name themselves; the key never goes back to a page. */
export async function registerServerHandlers() {
  const userData = systemFolder('userData')
  const store = createUserKeyStore(userData, openSecretStore(userData), FILE)
  handle('servers:get', () => {
    const { modelKey, editingKey, gatewayKey, pcKey, ...settings } = ownServers()
    return {
      modelAddress: '',
      modelName: '',
      generation: '',
      editingAddress: '',
      gatewayAddress: '',
      pcAddress: '',
      ...settings,
      hasModelKey: Boolean(modelKey),
      hasEditingKey: Boolean(editingKey),
      hasGatewayKey: Boolean(gatewayKey),
      hasPcKey: Boolean(pcKey),
    }
  })
  handle('servers:set', async (_sender, changes): Promise<HandlerResult> => {
    try {
      setOwnServers(changed(ownServers(), changes))
    } catch (error) {
      return failed(reasonOf(error))
    }
    return store.save({ ...ownServers() }).then(
      () => ({ success: true }),
      (error) => failed(`Das gilt nur bis zum Beenden: ${reasonOf(error)}`),
    )
  })
  setOwnServers(await store.load())
}
