import { gatewayReason } from '@/common/reasons'
import { probeGatewayDiagnose } from '@/making/backends'
import type { AutoDeps } from '../deps'
import type { AskAboutPictures } from './look'

export interface Readers {
  /** A model on this computer that sees; null where there is none. */
  ask: AskAboutPictures | null
  tell: AutoDeps['tell']
}

export const warn = ({ tell }: Readers, message: string | null): void => {
  if (message) tell({ phase: 'warning', message })
}

/** Something worth knowing that is no fault. */
export const note = ({ tell }: Readers, message: string): void =>
  tell({ phase: 'warning', level: 'info', message })

/** Whether the gateway answers; one that is set up and silent is told. */
export async function hasGateway(readers: Readers, signal: AbortSignal): Promise<boolean> {
  const found = await probeGatewayDiagnose({ signal })
  if (!found.ok && found.code !== 'unconfigured')
    warn(readers, `Ohne das Gateway liest dieser Computer die Vorlage. ${gatewayReason(found)}`)
  return found.ok
}
