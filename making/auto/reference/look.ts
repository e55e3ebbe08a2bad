import { extractModelJson } from '@/making/model'
import { parseStyleBible, type StyleBible } from '@/making/script'

/** What a model that sees answers; it may raise. */
export type AskAboutPictures = (question: {
  images: string[]
  question: string
  deep?: boolean
  label: string
}) => Promise<{ ok: boolean; answer?: string; error?: string }>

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

async function asked(ask: AskAboutPictures, images: string[], question: string, label: string) {
  const answer = await ask({ images, question, deep: true, label })
  if (!answer.ok) throw new Error(answer.error || 'Das Modell, das Bilder ansieht, antwortet nicht.')
  return extractModelJson(answer.answer)
}

/** The look of some pictures, as a film is written in it. */
export async function lookOf(images: string[], ask: AskAboutPictures): Promise<StyleBible> {
  const style = parseStyleBible(await asked(ask, images, LOOK, 'reference-look'))
  if (!style.look) throw new Error('Der Look ließ sich nicht beschreiben.')
  return style
}

export async function contentOf(images: string[], ask: AskAboutPictures): Promise<string> {
  const answer = await asked(ask, images, CONTENT, 'footage')
  return String((answer as { content?: unknown } | null)?.content ?? '').trim()
}
