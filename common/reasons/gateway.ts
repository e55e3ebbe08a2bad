import { GATEWAY_KEY, GATEWAY_UNSET } from './sayings'

interface Diagnosis {
  code: string | null
  reason: string | null
  isLate?: boolean
}

const REASONS: Readonly<Record<string, string>> = {
  unconfigured: GATEWAY_UNSET,
  auth: GATEWAY_KEY,
  unreachable: 'Das Gateway ist nicht erreichbar.',
}

/** Why the gateway can't help, for people; its diagnosis speaks to whoever set it up. */
export const gatewayReason = ({ code, reason, isLate }: Diagnosis): string =>
  (!isLate && REASONS[code ?? '']) || reason || 'Das Gateway antwortet nicht.'
