/*
 * Gets what a run needs to know about its reference video: the complete analysis and the rectangle
 * its pictures sit in. runReferenceWork starts both jobs first, hands the still-running analysis
 * to the director as a promise, and waits for both once the director has answered. Failure is soft
 * here: a failed analysis or measurement turns into null and a line in the chat, while a stop of
 * the run during the analysis is passed on as an error.
 */
import { messageOf } from '@/common/basics'
import type { PictureBox } from '@/common/media'
import { inWords } from '@/common/reasons'
import { orThrow } from '@/common/results'
import { analyseForUpload, type UploadFile } from '@/making/analysis'
import { type Analysed, type Directed, mergeEdgeLook, withFull } from '../director'
import { howFar, isStop, type RunChat } from '../progress'

const LABEL = 'Analyse — Referenz vollständig (VDM2)'

/** Everything about the reference; null when it fails, and the director's own looks have to do. */
export async function fullReferenceAnalysis(reference: UploadFile, chat: RunChat): Promise<Analysed | null> {
  const { signal } = chat
  const { patch, done, failed } = chat.analysis({
    engine: 'VDM2',
    clip: 'Referenz',
    statusText: 'Referenz vollständig (VDM2): Schriften, Bilder-Box, eingeblendete Clips…',
  })
  try {
    const analysis = await analyseForUpload(reference, {
      label: 'reference',
      signal,
      onProgress: (news) => patch({ statusText: `Referenz vollständig (VDM2) — ${howFar(news)}` }),
    })
    done(LABEL, ['Stil der Referenz für den Schnittplan: Schriften, Aufteilung, eingeblendete Clips'])
    return analysis
  } catch (error) {
    // The chat entry is closed before the error is sorted, so a stopped analysis does not stay
    // open there either. A stop must then travel on to end the run; other errors become null,
    // which callers have to expect.
    failed(error, LABEL, [messageOf(error), 'Der Plan nimmt die kurzen Blicke des Regisseurs.'])
    if (isStop(error, signal)) throw error
    return null
  }
}

interface ReferenceWork {
  chat: RunChat
  director(full: Promise<Analysed | null> | null): Promise<Directed>
  full: (() => Promise<Analysed | null>) | null
  pictureBox: (() => Promise<object | null>) | null
}

/** Has the director ask while the reference is analysed in full and its boxes are measured. */
export async function runReferenceWork(work: ReferenceWork): Promise<Directed> {
  const { clock } = work.chat
  // Not awaited here, so that it runs beside the director, who gets the same promise and may wait
  // for it or not. Null means that there is no such job.
  const full = work.full && clock.time('Referenz vollständig', work.full)
  const box = work.pictureBox && clock.time('Bilder-Box der Referenz', work.pictureBox)
  // A stop of theirs is heard below, also when the director fails first.
  for (const side of [full, box]) side?.catch(() => {})
  const directed = await clock.time('Regisseur', () => work.director(full))
  // The empty catch above just marks the rejections as handled; these promises still reject, so a
  // stop surfaces here.
  const [reference, pictureBox] = await Promise.all([full, box])
  const results = await mergeEdgeLook(
    { ...directed.results, reference: withFull(reference, directed.results.reference) },
    directed.edge,
  )
  return { ...directed, results: { ...results, pictureBox } }
}

const WHAT = 'Bilder-Box der Referenz'

export async function measureReferencePictureBox(
  { path }: UploadFile,
  { chat, isAside = false }: { chat: RunChat; isAside?: boolean },
): Promise<PictureBox | null> {
  const measure = globalThis.desktopApi?.ffmpeg?.measurePictureBox
  if (!measure) return null
  // Reports and returns in one expression: without a box the result is null, so each early exit
  // tells the chat why nothing was measured.
  const say = (text: string, box: PictureBox | null = null) => {
    chat.notice(`${WHAT}: ${text}`)
    return box
  }
  if (!path) return say('nicht gemessen — die Referenz liegt nicht als Datei vor')
  // An aside runs next to other work, so it neither sets the label nor clears it at the end.
  if (!isAside) chat.label(`${WHAT} wird gemessen…`)
  try {
    const { box, reason } = orThrow(await measure(path), 'unbekannter Fehler')
    if (!box) return say(`keine gefunden${reason ? ` — ${reason}` : ''}`)
    const { rect, pictures, split } = box
    const at = `${rect.w}×${rect.h} px bei ${rect.x},${rect.y}`
    const isSplit = split ? ' (geteiltes Bild, Rand = Bildrand)' : ''
    return say(`${pictures.length} Bild(er) in einem Feld ${at}${isSplit}`, box)
  } catch (error) {
    console.warn('[proRunSteps] picture box:', messageOf(error))
    return say(`nicht gemessen — ${inWords(error)}`)
  } finally {
    if (!isAside) chat.label('')
  }
}
