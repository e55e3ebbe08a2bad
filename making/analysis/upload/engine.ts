/*
 * Settles which analysis engine a request names to the gateway and whether the user is warned
 * about it. The stored choice is read first. The two async functions then each run their own
 * diagnosis and treat a rejected one as no answer, so an unreachable gateway makes neither of them
 * fail.
 */
import { attempt } from '@/common/basics'
import { type GatewayDiagnosis, probeGatewayDiagnose } from '@/making/backends'

const ENGINES = ['vdm2'] as const
const DEFAULT_ENGINE = 'vdm2'
const ANALYSIS_ENGINE_KEY = 'videoeditor_analysis_engine'

/** What the gateway says of the analyses that it plans from. */
type Diagnose = () => Promise<Pick<GatewayDiagnosis, 'ok' | 'reason' | 'analysisSource' | 'analysisSources'>>

const isKnown = (engine: string | null): engine is (typeof ENGINES)[number] =>
  (ENGINES as readonly (string | null)[]).includes(engine)

export function readAnalysisEngine(storage?: Pick<Storage, 'getItem'>): (typeof ENGINES)[number] {
  // The callback also holds the access to localStorage itself, which can throw where storage is
  // blocked.
  const stored = attempt(() => (storage ?? localStorage).getItem(ANALYSIS_ENGINE_KEY), null)
  return isKnown(stored) ? stored : DEFAULT_ENGINE
}

/** The engine to name to the gateway; null where it can't be chosen there. */
export async function analysisSourceFieldFor(
  engine: string,
  { diagnose = probeGatewayDiagnose, explicit = false }: { diagnose?: Diagnose; explicit?: boolean } = {},
): Promise<string | null> {
  if (!isKnown(engine)) return null
  const diagnosis = await diagnose().catch(() => null)
  const sources = diagnosis?.ok ? diagnosis.analysisSources : null
  // A list from the gateway decides alone: with ['other'] even an explicit choice gives null.
  // Without a list, only an explicit choice is named.
  return (sources ? sources.includes(engine) : explicit) ? engine : null
}

/** Tells when the gateway may plan from something else than the analysis it gets. */
export async function engineDeclarationWarning(
  engine: string,
  diagnose: Diagnose = probeGatewayDiagnose,
): Promise<string | null> {
  if (!isKnown(engine)) return null
  const name = engine.toUpperCase()
  const diagnosis = await diagnose().catch(() => null)
  if (!diagnosis?.ok)
    return `Gateway-Diagnose nicht erreichbar (${diagnosis?.reason || 'kein Grund gemeldet'}) — ${name} wird trotzdem deklariert. Ob das Gateway den Record annimmt oder aus seiner eigenen Quelle plant, zeigt sich erst beim Schnittplan.`
  // Any list is enough here, even one that lacks this engine; analysisSourceFieldFor then leaves
  // the field out.
  if (diagnosis.analysisSources) return null
  return `Das Gateway nennt keine wählbaren Analyse-Quellen (Standard: ${diagnosis.analysisSource || 'unbekannt'}) — ${name} wird deklariert, aber eine ältere Version ignoriert das Feld stillschweigend und plant aus ihrer eigenen Quelle.`
}
