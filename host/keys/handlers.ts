/*
 * Registers the requests by which pages reach outside services and manage the keys for them. One
 * key store serves the proxy, the key requests and shareKeys, so a changed key counts for the next
 * request without a restart. Ordinary requests and jobs return their answer, while a stream also
 * sends its text, end and errors as notices under its stream id.
 */
import type { HandlerResult } from '@/common/results'
import { SERVICE_KEY_MAP } from '@/common/services'
import { failed, reasonOf } from '@/host/ground'
import { handle, handleJob } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { openSecretStore, type SecretStore } from '@/platform/secrets'
import { resolveKey, viaPc } from './lookup'
import { createProxy } from './proxy'
import { settingFor } from './settings'
import { shareKeys } from './shared'
import { createUserKeyStore } from './userKeys'

/** Answers the pages' requests to outside services, and keeps the user's keys for them. */
export function registerApiProxyHandlers({
  userData = systemFolder('userData'),
  secrets = openSecretStore(userData),
}: {
  userData?: string
  /**
   * Its default opens the store in `userData`, which therefore has to come first in the parameter.
   */
  secrets?: SecretStore
} = {}) {
  const keys = createUserKeyStore(userData, secrets)
  const proxy = createProxy(keys)
  shareKeys(keys)

  const setKey = async (service: string, key: string | null | undefined): Promise<HandlerResult> => {
    // Changed in place, so that keys saved side by side all stay.
    const all = await keys.load()
    // An empty key counts as a removal, just like null.
    if (key) all[service] = key
    else delete all[service]
    // The change in memory stands even if saving fails; the answer then says that it lasts until
    // the program ends.
    try {
      await keys.save(all)
      return { success: true }
    } catch (error) {
      const state = key ? 'gilt' : 'fehlt'
      return failed(`Der Schlüssel ${state} nur bis zum Beenden: ${reasonOf(error)}`)
    }
  }
  // A service that the PC answers counts as one with a key.
  const hasKey = async (service: string) => Boolean(resolveKey(service, await keys.load()) ?? viaPc(service))

  handle('api:proxy', (_sender, params) => proxy.request(params))
  handleJob('api:ask', (params, job) => proxy.request(params, job))
  handle('api:proxyStream', async (sender, params) => {
    const { streamId } = params
    const events = {
      onText: (text: string) => sender.notifyKey('api:stream', streamId, text),
      onEnd: () => sender.notifyKey('api:streamEnd', streamId),
      onError: (message: string) => sender.notifyKey('api:streamError', streamId, message),
    }
    // Closing the page aborts the stream, even if nobody cancels it by its id.
    return proxy.stream(params, events, sender.gone)
  })
  handle(
    'api:streamCancel',
    (_sender, streamId): HandlerResult =>
      proxy.cancel(streamId) ? { success: true } : { success: false, error: 'Stream not found' },
  )
  handle('api:setKey', (_sender, service, key) => setKey(service, key))
  handle('api:removeKey', (_sender, service) => setKey(service, null))
  handle('api:hasKey', (_sender, service) => hasKey(service))
  handle('api:getKeyStatus', async () => {
    const services = Object.keys(SERVICE_KEY_MAP)
    // The flags come back in the order of the services, so the index pairs them.
    const flags = await Promise.all(services.map(hasKey))
    return Object.fromEntries(services.map((service, index) => [service, flags[index]!]))
  })
  // Pages get a setting through settingFor, which gives "set" in place of a hidden value.
  handle('api:getConfig', async (_sender, name) => settingFor(name, await keys.load()))
}
