import { initKeyStatus } from '@/making/world/proxy'
import { type AutoBrief, normaliseAutoBrief, storedAutoBrief } from './brief'
import { changeAutoBrief } from './held'
import { asRequested } from './requested'

/** The order as the form has it. What was chosen there stays, but the words of later requests go before it. */
export function takeOrder(): AutoBrief {
  const order = storedAutoBrief()
  if (order.chosen?.length) changeAutoBrief({ chosen: [] })
  return order
}

/**
 * What a request orders: as the form had it when a message began to wait, else as it has it now. The engine of a
 * service counts only while that has a key.
 */
export async function orderFor(request: string, order?: AutoBrief): Promise<AutoBrief> {
  await initKeyStatus().catch((error) => console.warn('[autovideo] keys are not known:', error))
  return asRequested(normaliseAutoBrief(order ?? takeOrder()), request)
}
