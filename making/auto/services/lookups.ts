import { defaultFetchBytes } from '@/making/lookup'
import type { AutoDeps, VisionServices } from '../deps'

export function lookupServices(vision: VisionServices | null): Pick<AutoDeps, 'lookups'> {
  const fetchBytes = defaultFetchBytes()
  return { lookups: fetchBytes && { fetchBytes, ask: vision?.ask ?? null } }
}
