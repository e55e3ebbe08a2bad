/*
 * Describes how a reference looks, either through a model on this computer or through the gateway.
 * Both ways take the same cut frames and end in the same shape, with the moments of the frames
 * noted beside the style. The local way throws when no look comes out, while the gateway's answer
 * is filled up with empty values. The same local model can also tell what a video of the user
 * contains.
 */
import { recordIn, textIn } from '@/common/basics'
import { extractModelJson } from '@/making/model'
import { buildReferenceStyleForm, postReferenceStyle } from '@/making/pro'
import { parseStyleBible, type StyleBible } from '@/making/script'
import type { VisionServices } from '../deps'
import type { ReferenceStyle } from '../records'
import type { LookFrame } from './frames'
import type { AnalysedReference } from './record'

export type AskAboutPictures = VisionServices['ask']

/** How a reference looks, and who says so. */
export type Look = Pick<
  ReferenceStyle,
  'styleBible' | 'category' | 'writtenBy' | 'requestId' | 'measured' | 'signals' | 'styleMoments'
>

/**
 * Stands as the writer of a look where the gateway would name its own.
 */
export const HERE = 'einem lokalen Modell'

/**
 * The keys asked for here are those of the style, and the answer goes straight to its parser. What
 * happens in the pictures is kept out so that the look can be used for other scenes.
 */
const LOOK = [
  'These pictures come from one film, or are one picture. Describe HOW they look, never what happens in them, so',
  'that other scenes can be filmed in exactly the same look.',
  'Answer as strict JSON: {"look": "<medium, realism, light and mood in one or two sentences>",',
  '"palette": ["<colour>", "…"], "camera": "<framing, height, lens and movement>",',
  '"grade": "<contrast, saturation and tint>", "negative": "<what this look never has>"}',
].join(' ')

const CONTENT = [
  'These pictures come from a video of the user. Say in two or three plain English sentences who and what is in it',
  'and where it takes place. Answer as strict JSON: {"content": "<text>"}',
].join(' ')

/**
 * Throws instead of returning something empty, so a caller goes on only with an answer. Without
 * pictures the model is not asked at all.
 */
async function asked(ask: AskAboutPictures, images: string[], question: string, label: string) {
  if (images.length === 0) throw new Error('Aus der Datei lässt sich kein Bild lesen.')
  const answer = await ask({ images, question, deep: true, label })
  if (!answer.ok) throw new Error(answer.error || 'Das Modell, das Bilder ansieht, antwortet nicht.')
  return extractModelJson(answer.answer)
}

const picturesOf = (frames: readonly LookFrame[]) => frames.map(({ base64 }) => base64)
/**
 * Time and nearness are kept without the picture data, so the record stays small.
 */
const momentsOf = (frames: readonly LookFrame[]) => frames.map(({ t, role }) => ({ t, role }))

/** The look as a model on this computer sees it. */
export async function lookSeenHere(frames: readonly LookFrame[], ask: AskAboutPictures): Promise<Look> {
  const styleBible = parseStyleBible(await asked(ask, picturesOf(frames), LOOK, 'reference-look'))
  // An answer without a look is useless here, even if palette or camera were given.
  if (!styleBible.look) throw new Error('Der Look ließ sich nicht beschreiben.')
  return { styleBible, category: null, writtenBy: HERE, styleMoments: momentsOf(frames) }
}

export async function contentOf(frames: readonly LookFrame[], ask: AskAboutPictures): Promise<string> {
  const answer = await asked(ask, picturesOf(frames), CONTENT, 'footage')
  // An answer of another shape does not throw at this point, unlike a model that fails to answer.
  return textIn(recordIn(answer).content)
}

/**
 * The text fields of a style; the palette is a list and is handled apart from them.
 */
const TEXTS = [
  'look',
  'camera',
  'grade',
  'negative',
  'medium',
  'realism',
  'lighting',
  'lens',
  'texture',
  'films',
]

/** What the gateway says of a look, with everything that it left out empty. */
function styleBibleFromGateway(value: unknown): StyleBible {
  const given = recordIn(value)
  // A field that is missing or not a string becomes an empty one, so later code finds every name
  // in place.
  const texts = TEXTS.map((name) => [name, typeof given[name] === 'string' ? given[name] : ''])
  return {
    ...(Object.fromEntries(texts) as Omit<StyleBible, 'palette'>),
    palette: Array.isArray(given.palette) ? given.palette.map(String) : [],
  }
}

/** The look as the gateway writes it, from the analysis and some pictures. */
export async function lookOfGateway(
  { analysisBlob, reportBlob }: AnalysedReference,
  frames: readonly LookFrame[],
  { kind, analysisSource }: { kind: ReferenceStyle['kind']; analysisSource: string | null },
  signal: AbortSignal,
): Promise<Look> {
  // The analysis and the report go along as they were recorded, and the frames are added with
  // their own types.
  const form = await buildReferenceStyleForm({
    referenceAnalysis: analysisBlob,
    referenceReport: reportBlob,
    analysisSource,
    kind,
    styleFrames: frames.map(({ base64, mimeType }) => ({ data: base64, mimeType })),
  })
  const answer = await postReferenceStyle(form, { signal })
  // What the gateway leaves out becomes null, and an empty writer is replaced too. The moments
  // come from the frames that were sent, not from the answer.
  return {
    styleBible: styleBibleFromGateway(answer.style_bible),
    category: answer.category ?? null,
    writtenBy: answer.written_by || 'unbekannt',
    requestId: answer.request_id ?? null,
    measured: answer.measured ?? null,
    signals: answer.signals ?? null,
    styleMoments: momentsOf(frames),
  }
}
