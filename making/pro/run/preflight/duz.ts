import { messageOf } from '@/common/basics'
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
  blocked: boolean
  /** The chat's next run reads it. */
  stamp: Stamp
  cards: Card[]
}

const LATE = `Timeout (>${WITHIN_MS} ms) — DUZ antwortet nicht.`

/** Asks the editing backend where the gateway looks for it; null when the gateway gets along without. */
async function probe(): Promise<Pick<ProbeRecord, 'ok' | 'code' | 'reason'> | null> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<Pick<ProbeRecord, 'ok' | 'code' | 'reason'>>((resolve) => {
    timer = setTimeout(() => resolve({ ok: false, code: 'unreachable', reason: LATE }), WITHIN_MS)
  })
  // Cuts are made here: only a gateway that edits by itself needs the backend.
  const asked = async () => ((await probeGatewayDiagnose()).needsDuz ? probeDuz({ target: 'gateway' }) : null)
  try {
    return await Promise.race([asked(), late])
  } catch (error) {
    return { ok: false, code: 'unreachable', reason: messageOf(error) }
  } finally {
    clearTimeout(timer)
  }
}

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

/** Spares a run minutes of work when the gateway could not carry it out. With `override` it only warns. */
export async function duzPreflight({ override }: { override: boolean }): Promise<Preflight> {
  const began = performance.now()
  const found = await probe()
  if (!found) return { blocked: false, stamp: 'ok', cards: [] }
  if (found.ok) {
    const ms = Math.round(performance.now() - began)
    const content = `DUZ von diesem Rechner erreichbar (${ms} ms) — Pro-Modus startet.`
    return {
      blocked: false,
      stamp: 'ok',
      cards: [{ role: 'system', isNotice: true, ephemeral: true, content }],
    }
  }
  const warn = (stamp: Stamp, title: string, message: string): Preflight => ({
    blocked: false,
    stamp,
    cards: [{ role: 'pro_warning', ephemeral: true, title, message }],
  })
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
  const message = `Das Gateway rendert selbst und erreicht seinen DUZ-Dienst nicht. Abgebrochen vor Transcode, VDM2-Analyse und Upload (~10 Min gespart).\nGrund: ${reason}`
  return {
    blocked: true,
    stamp: 'blocked',
    cards: [
      {
        role: 'pro_error',
        step: 'duz_preflight',
        duzPreflight: 'blocked',
        duzTarget: 'gateway',
        ephemeral: true,
        message,
      },
    ],
  }
}
