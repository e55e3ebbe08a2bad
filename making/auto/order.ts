import { initKeyStatus } from '@/making/world/proxy'
import { type AutoBrief, loadAutoBrief } from './brief'
import { withNamedLength } from './length'

/** What a request orders, as the form has it; the engine of a service counts only while that has a key. */
export async function orderFor(request: string): Promise<AutoBrief> {
  await initKeyStatus().catch((error) => console.warn('[autovideo] keys are not known:', error))
  return withNamedLength(loadAutoBrief(), request)
}
