import { defaultFetchBytes } from '@/making/lookup'
import type { AutoDeps, VisionServices } from '../deps'

/** The web, and the model on this computer that looks at photos. */
export function lookupServices(vision: VisionServices | null): Pick<AutoDeps, 'lookups'> {
  const fetchBytes = defaultFetchBytes()
  return { lookups: fetchBytes && { fetchBytes, ask: vision?.ask ?? null } }
}
