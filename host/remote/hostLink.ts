import { askPc } from './ask'
import { invokeAt } from './invoke'
import { pcHostHere } from './place'

const HEALTH_TIMEOUT_MS = 1500

/** The way to the program that works for other devices on this PC, and owns what both would otherwise start twice. */
export const hostLink = {
  async alive(): Promise<boolean> {
    const host = await pcHostHere()
    if (!host) return false
    try {
      const answer = await askPc(host, '/health', { within: HEALTH_TIMEOUT_MS })
      answer.body.resume()
      return answer.status === 200
    } catch {
      return false
    }
  },

  /** Its answer to an operation of the bridge, or its failure with message and code. */
  async invoke(operation: string, args: readonly unknown[]): Promise<unknown> {
    const host = await pcHostHere()
    if (!host) throw new Error('PC host is not running')
    return invokeAt(host, operation, args)
  },
}
