import { defaultFetchBytes } from '@/making/lookup'
import type { AutoDeps } from '../deps'

/** The web, and the model on this computer that looks at photos. */
export function lookupServices(): Pick<AutoDeps, 'lookups'> {
  const fetchBytes = defaultFetchBytes()
  const vision = globalThis.desktopApi?.vision
  return { lookups: fetchBytes && { fetchBytes, ask: vision ? (question) => vision.ask(question) : null } }
}
