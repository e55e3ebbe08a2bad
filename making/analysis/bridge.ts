import type { Vdm2Record } from '@/common/analysis'
import type { DesktopApi } from '@/host/bridge'

type Bridge = DesktopApi['vdm2']

/** The host's side of the analysis; a page of before an update may lack it. */
export function analysisBridge(): Bridge {
  const bridge = globalThis.desktopApi?.vdm2
  if (typeof bridge?.analyze !== 'function')
    throw new Error('Die Videoanalyse ist nicht erreichbar: Starte Zerquill neu.')
  return bridge
}

export async function readAnalysisRecord(jsonPath: string): Promise<Vdm2Record> {
  const bytes = refused(await analysisBridge().readRecord({ jsonPath }))
  return JSON.parse(new TextDecoder().decode(bytes)) as Vdm2Record
}

/** A refused path is answered as a record of its own. */
export function refused<Answer>(answer: Answer): Answer {
  const { success, error } = (answer ?? {}) as { success?: boolean; error?: string }
  if (success === false) throw new Error(error)
  return answer
}
