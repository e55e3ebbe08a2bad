import { initKeyStatus } from '@/making/world/proxy'
import { type AutoBrief, loadAutoBrief, normaliseAutoBrief } from './brief'
import { withNamedLength } from './length'

/**
 * What a request orders: as the form had it when a message began to wait, else as it has it now. The engine of a
 * service counts only while that has a key.
 */
export async function orderFor(request: string, order?: AutoBrief): Promise<AutoBrief> {
  await initKeyStatus().catch((error) => console.warn('[autovideo] keys are not known:', error))
  return withNamedLength(order ? normaliseAutoBrief(order) : loadAutoBrief(), request)
}
