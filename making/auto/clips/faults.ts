import { messageOf, oneLine, recordIn } from '@/common/basics'

/** Why a clip could not be made, where it matters for the clips after it. */
export type ClipFaultCode = 'vram' | 'stalled' | 'comfy-restart' | 'unreadable'

export class ClipFault extends Error {
  constructor(
    readonly faultCode: ClipFaultCode,
    message: string,
  ) {
    super(message)
  }
}

export const codeOf = (error: unknown): unknown => recordIn(error).faultCode

const REFUSALS =
  /\((?:401|402|403)\)|exhausted balance|insufficient.{0,12}(balance|credit|fund)|quota|is locked|suspended|invalid api key|unauthorized|payment required|billing/i

/** A service that refuses the key or the balance: it won't change its mind, as one with a fault of its own does. */
export function isBillingFault(error: unknown): boolean {
  const { limitReached, status: code, statusCode } = recordIn(error)
  if (limitReached === true) return true
  const status = Number(code ?? statusCode)
  if (status >= 500) return false
  // "…/account/billing" is where limits are raised.
  const said = messageOf(error).replace(/https?:\S+/g, '')
  return (
    [401, 402, 403].includes(status) ||
    REFUSALS.test(said) ||
    (error instanceof Error && error.cause !== undefined && isBillingFault(error.cause))
  )
}

export const isVramFault = (error: unknown): boolean =>
  /out of memory|vram grow failed|exceed allowed memory/i.test(messageOf(error))

/** The server was started by somebody whose terminal is gone. */
export const isBrokenPipeFault = (error: unknown): boolean => /broken pipe|errno 32/i.test(messageOf(error))

/** Two failures that differ only in ids, counts or times are one and the same. */
export const errorSignature = (error: unknown): string =>
  oneLine(
    messageOf(error)
      .toLowerCase()
      .replace(/[0-9a-f]{8,}(?:-[0-9a-f]{4,})*/g, '#')
      .replace(/\d+(?:[.,]\d+)?/g, '#'),
  )
