/*
 * Answers what pages ask of the editing backend, and sets up the import and the retiring of
 * projects along with it. A request passes the path check, gets a place to ask, then goes out. A
 * missing place or a failed connection comes back as a reply with status 0, while a refused path
 * or a cancelled job throws.
 */
import type { DuzReply } from '@/host/bridge'
import { codeOf, messageOf } from '@/host/ground'
import { handleJob } from '@/host/handlers'
import { askBackend } from './ask'
import { registerProjectImport } from './import'
import { type BackendPlace, backendPlace, triedPlace } from './place'
import { retireGoneProjects } from './retire'

export { validateStaged } from './import/staged'
export { extractTarGz } from './import/unpack'
export { connectBackend } from './place'

/** What pages may ask for. The host's own address would be left by anything else than a path. */
const OPEN_TO_PAGES = /^\/v1\/(dashboard\/projects|jobs)(?=[/?]|$)/

async function placeOf(tried?: BackendPlace): Promise<BackendPlace | DuzReply> {
  if (tried) return triedPlace(tried)
  return backendPlace().catch((error) => ({ status: 0, code: 'NO_CREDS', error: messageOf(error) }))
}

/** Lets pages ask the editing backend; its key stays here. */
export function registerDuzClient() {
  registerProjectImport()
  retireGoneProjects()
  handleJob('duz:ask', async ({ path, method, json, place: tried }, { signal }): Promise<DuzReply> => {
    // The lookahead ends the name: /v1/jobs/7 and /v1/jobs?a=1 pass, /v1/jobsX does not.
    if (!OPEN_TO_PAGES.test(path)) throw new Error(`Das DUZ-Backend wird nicht nach „${path}“ gefragt.`)
    const place = await placeOf(tried)
    // Only the reply of a failed lookup has a status.
    if ('status' in place) return place
    try {
      const { status, body } = await askBackend(path, { method, json, signal, place })
      return { status, body }
    } catch (error) {
      // A cancelled request lands here too, and would otherwise be reported as an unreachable
      // backend.
      signal.throwIfAborted()
      const late = codeOf(error) === 'ETIMEDOUT' ? 'antwortet nicht' : 'ist nicht erreichbar'
      return { status: 0, code: 'NETWORK_ERROR', error: `Das DUZ-Backend unter ${place.baseUrl} ${late}.` }
    }
  })
}
