/*
 * Has the gateway describe the look of a reference as a style. buildReferenceStyleForm gathers the
 * analysis, the reference itself and single frames into a form, and postReferenceStyle sends that
 * form, waits while the gateway is busy and reads the JSON of the answer. The form is built once
 * and used again for each attempt.
 */
import { jsonOrNull } from '@/common/basics'
import { bytesOf } from '@/common/media'
import { desktop } from '@/host/bridge'
import type { StyleBible } from '@/making/script'
import { fileField, nameOf, textField } from './fields'
import { type Waiting, whileBusy } from './patience'
import { detailOf, isOk } from './request'
import { gatewayBase } from './settings'
import type { GatewayFile, GatewayForm } from './types'

interface StyleFrame {
  /** Base64, without the head of a data address. */
  data?: string | null
  mimeType?: string
}

interface ReferenceStyleOptions {
  referenceAnalysis: GatewayFile | null | undefined
  referenceReport?: GatewayFile | null
  /** The video or picture itself. */
  reference?: GatewayFile | null
  analysisSource?: string | null
  kind?: 'image' | 'video'
  styleFrames?: readonly StyleFrame[]
}

export async function buildReferenceStyleForm(options: ReferenceStyleOptions): Promise<GatewayForm> {
  const { referenceAnalysis, referenceReport, reference, analysisSource, kind, styleFrames = [] } = options
  // The one part that cannot be missing; all the others are left out when they are not given.
  if (!referenceAnalysis) throw new Error('referenceAnalysis is required')
  const form = [await fileField('reference_analysis', referenceAnalysis, 'vdm2.json')]
  if (referenceReport)
    form.push(await fileField('reference_report', referenceReport, 'vdm2-report.md', 'text/markdown'))
  // Only a Blob shows its type here, so a picture that is given as a path needs kind 'image'. An
  // image Blob counts as a picture even with kind 'video'.
  const isPicture = kind === 'image' || (reference instanceof Blob && reference.type.startsWith('image/'))
  if (reference) {
    const name = nameOf(reference, isPicture ? 'reference.jpg' : 'reference.mp4')
    form.push(await fileField('reference', reference, name, isPicture ? 'image/jpeg' : 'video/mp4'))
  }
  if (analysisSource) form.push(textField('analysis_source', analysisSource))
  form.push(textField('kind', isPicture ? 'image' : 'video'))
  for (const [index, { data, mimeType }] of styleFrames.entries()) {
    if (!data) continue
    // Numbered by the place in the list, so a skipped frame leaves a gap: without data for the
    // second, 1 and 3 are sent.
    const filename = `style_frame_${index + 1}.jpg`
    const contentType = mimeType || 'image/jpeg'
    // The bytes are already in memory, so the field is made directly and not through fileField,
    // which wants a path or a Blob.
    form.push({ field: 'style_frames', filename, contentType, value: bytesOf(data) })
  }
  return form
}

/** What a reference looks like, in words that picture models take. */
interface StyleAnswer {
  style_bible?: Partial<Omit<StyleBible, 'films'>> & { films?: unknown }
  category?: string
  written_by?: string
  request_id?: string
  measured?: unknown
  signals?: unknown
}

export async function postReferenceStyle(form: GatewayForm, { signal }: Waiting = {}): Promise<StyleAnswer> {
  await gatewayBase()
  let text = ''
  const onProgress = (news: object) => {
    if ('text' in news) text += news.text
  }
  const ask = () => {
    // Each attempt starts empty; otherwise the body of a busy answer would stand before the JSON
    // of the next one.
    text = ''
    return desktop().gateway.post({ endpoint: '/v1/auto/reference-style', form }, { onProgress, signal })
  }
  const { status } = await whileBusy(ask, { signal }).catch((error) => {
    // After a stop the caller gets the reason of the signal, whatever error the request itself
    // ended with.
    signal?.throwIfAborted()
    throw error
  })
  if (!isOk(status)) throw new Error(`reference-style returned ${status}: ${detailOf(text, 2000)}`)
  const answer = jsonOrNull<StyleAnswer>(text)
  if (answer) return answer
  // A good status does not prove JSON, so the first 200 characters are quoted to show what came.
  throw new Error(`reference-style answered with something other than JSON: ${text.slice(0, 200)}`)
}
