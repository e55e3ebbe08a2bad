import type { Vdm2Record } from '@/common/analysis'
import type { DesktopApi } from '@/host/bridge'

/** The host's side of the analysis; a page of before an update may lack it. */
export function analysisBridge(): DesktopApi['vdm2'] {
  const bridge = globalThis.desktopApi?.vdm2
  if (typeof bridge?.analyze !== 'function')
    throw new Error('Die Videoanalyse ist nicht erreichbar: Starte Zerquill neu.')
  return bridge
}

export async function readAnalysisRecord(jsonPath: string): Promise<Vdm2Record> {
  const bytes = await analysisBridge().readRecord({ jsonPath })
  return JSON.parse(new TextDecoder().decode(bytes)) as Vdm2Record
}
