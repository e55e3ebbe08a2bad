import { inTime } from '@/common/async'
import { messageOf } from '@/common/basics'
import { gatewayReason } from '@/common/reasons'
import {
  invalidateBackendStatusCache,
  type ProbeRecord,
  probeDuz,
  probeGatewayDiagnose,
} from '@/making/backends'
import type { Card } from '../progress'

const WITHIN_MS = 10_000

type Stamp = 'ok' | 'skipped' | 'override' | 'blocked'

interface Preflight {
  /** Why the run can't begin; null when it can. */
  refusal: string | null
  /** The chat's next run reads it. */
  stamp: Stamp
  cards: Card[]
}

type Found = Pick<ProbeRecord, 'ok' | 'code' | 'reason'>

/** Asks the editing backend where the gateway looks for it. */
const probeBackend = (): Promise<Found> =>
  inTime<Found>(probeDuz({ target: 'gateway' }), WITHIN_MS, () => {
    throw new Error(`Timeout (>${WITHIN_MS} ms) — DUZ antwortet nicht.`)
  }).catch((error) => ({ ok: false, code: 'unreachable', reason: messageOf(error) }))

const GOES_ON = 'Der Host antwortet, der Pro-Modus läuft deshalb weiter.'
/** What the run does although the backend did not say that it is well. */
const WARNINGS: Partial<Record<string, { title: string; stamp: Stamp; text: string }>> = {
  auth: {
    title: 'DUZ-Key auf diesem Rechner abgelehnt',
    stamp: 'ok',
    text: 'Für den Pro-Modus unkritisch: Der Host antwortet, DUZ ist also erreichbar, und das Gateway nutzt seinen eigenen Key.',
  },
  http: { title: 'DUZ-Vorprüfung unklar', stamp: 'ok', text: GOES_ON },
  unconfigured: {
    title: 'DUZ-Vorprüfung übersprungen',
    stamp: 'skipped',
    text: 'Die Erreichbarkeit von DUZ konnte deshalb nicht geprüft werden. Der Pro-Modus läuft weiter — fällt DUZ aus, zeigt sich das erst nach ~10 Min im Schritt „Render".',
  },
}

/** Without these answers no edit will come about, whatever is analysed first. */
const HOPELESS: ReadonlySet<string | null> = new Set(['unconfigured', 'unreachable', 'auth'])

/** Spares a run minutes of work when the gateway could not carry it out. With `override` it warns of its backend only. */
export async function duzPreflight({
  override,
  signal,
}: {
  override: boolean
  signal: AbortSignal
}): Promise<Preflight> {
  const diagnosis = await probeGatewayDiagnose({ signal })
  const { code, needsDuz, isLate } = diagnosis
  const silence = gatewayReason(diagnosis)
  const warn = (stamp: Stamp, title: string, message: string): Preflight => ({
    refusal: null,
    stamp,
    cards: [{ role: 'pro_warning', ephemeral: true, title, message }],
  })
  if (code === 'unreachable' && (isLate || override))
    return warn(
      override ? 'override' : 'ok',
      'Gateway antwortet langsam',
      `${silence} Der Pro-Modus startet trotzdem; ob es durchkommt, zeigt sich beim Planen des Schnitts.`,
    )
  if (HOPELESS.has(code)) {
    const again = code === 'unreachable' ? ' Noch einmal senden startet trotzdem.' : ''
    const message = `${silence} Es wurde noch nichts analysiert und nichts gesendet.${again}`
    const cards: Card[] = [{ role: 'pro_error', step: 'gateway', ephemeral: true, message }]
    return { refusal: silence, stamp: again ? 'blocked' : 'skipped', cards }
  }
  // Cuts are made here: only a gateway that edits by itself needs the backend.
  if (!needsDuz) return { refusal: null, stamp: 'ok', cards: [] }
  const began = performance.now()
  const found = await probeBackend()
  if (found.ok) {
    const ms = Math.round(performance.now() - began)
    const content = `DUZ von diesem Rechner erreichbar (${ms} ms) — Pro-Modus startet.`
    const cards: Card[] = [{ role: 'system', isNotice: true, ephemeral: true, content }]
    return { refusal: null, stamp: 'ok', cards }
  }
  const warning = WARNINGS[found.code ?? '']
  if (warning) return warn(warning.stamp, warning.title, `${found.reason ?? ''} ${warning.text}`.trim())
  const reason = found.reason || 'unbekannt'
  if (override)
    return warn(
      'override',
      'Vorprüfung übersprungen',
      `DUZ ist von diesem Rechner aus weiterhin nicht erreichbar (${reason}). Der Pro-Modus startet auf ausdrücklichen Wunsch trotzdem — Transcode und Analyse dauern ~10 Min, bevor sich zeigt, ob das Gateway durchkommt.`,
    )
  invalidateBackendStatusCache()
  const about = {
    step: 'duz_preflight',
    duzPreflight: 'blocked',
    duzTarget: 'gateway',
    ephemeral: true,
  } as const
  const message = `Das Gateway rendert selbst und erreicht seinen DUZ-Dienst nicht. Abgebrochen vor Transcode, VDM2-Analyse und Upload (~10 Min gespart).\nGrund: ${reason}`
  return {
    refusal: 'DUZ nicht erreichbar',
    stamp: 'blocked',
    cards: [{ role: 'pro_error', ...about, message }],
  }
}
