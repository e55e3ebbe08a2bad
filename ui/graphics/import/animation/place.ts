/*
 * Puts a template or a bare Lottie animation on the timeline as clips. Both entry points parse
 * their file and then share `place`, which converts, resizes and applies everything as a single
 * action. Errors are thrown before that action, so a refused file leaves the project as it was.
 */
import { jsonOrNull } from '@/common/basics'
import { resizedClip } from '@/common/editing'
import { isLottie, lottieToClips } from '@/common/graphics/lottie'
import type { FileImport } from '@/ui/editor/features'
import type { EditorContextValue } from '@/ui/editor/state'
import { pageTextMeasurer } from '@/ui/render/graphics'
import { globalToast } from '@/ui/shell/toast'
import { type Mogrt, parseMogrt } from './mogrt'

type Template = Pick<Mogrt, 'manifest' | 'animation' | 'properties'>

function place(
  { manifest, animation, properties }: Template,
  startTime: number,
  editor: EditorContextValue,
  label: string,
) {
  const { tracks, canvasSettings } = editor.getState()
  const { clips, lost, canvas } = lottieToClips(animation, manifest, startTime, pageTextMeasurer())
  // The fallback to `clips[0]` below relies on this check.
  if (!clips.length) throw new Error(`Nichts darin lässt sich zeichnen (${lost.join(', ') || 'leer'}).`)
  const { width = canvas.width, height = canvas.height } = canvasSettings
  // Ties each property to the new clip whose title equals its `layer`, or to the first clip if
  // none does. `layer` itself is not passed on.
  const exposedProperties = properties.map(({ layer, ...property }) => ({
    ...property,
    clipId: (clips.find(({ title }) => title === layer) ?? clips[0]!).id,
  }))
  const payload = {
    clips: clips.map((clip) => resizedClip(clip, canvas, { width, height })),
    exposedProperties,
    trackId: tracks[0]?.id ?? 't1',
    startTime,
  }
  editor.apply([{ type: 'IMPORT_MOGRT', payload }], { label })
  console.log(`[MOGRT] Imported ${manifest.name}: ${clips.length} clips`)
  if (lost.length > 0) globalToast.warning(`Nicht übernommen: ${lost.join(', ')}`)
}

export const placeTemplate: FileImport['run'] = async ({ content, start }, editor) =>
  place(await parseMogrt(content), start, editor, 'Vorlage importiert')

export const placeLottie: FileImport['run'] = async ({ name, content, start }, editor) => {
  const animation = jsonOrNull(await content.text().catch(() => null))
  if (!isLottie(animation)) throw new Error('Die Datei ist keine Lottie-Animation.')
  // Without a name of its own the animation takes that of the file, less the last extension:
  // "Logo.json" gives "Logo".
  const title = animation.nm || name.replace(/\.[^.]+$/, '')
  place({ manifest: { name: title }, animation, properties: [] }, start, editor, 'Animation importiert')
}
