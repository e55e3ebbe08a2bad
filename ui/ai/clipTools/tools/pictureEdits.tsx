import { useState } from 'react'
import { croppedPart } from '@/common/geometry'
import type { ClipProps } from '@/common/project'
import { createStore } from '@/common/store'
import { loadCloud } from '@/making/generation'
import { inEnglish } from '@/making/model'
import { askText } from '@/ui/editor/kit'
import { IconButton } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { askWords } from '../askWords'
import { JobCancelled } from '../job'
import type { MediaTool, ToolTask } from '../MediaTool'
import { quarterTurns } from '../place'
import { clipSourceAddress, loadClipSourceFile } from '../source'
import { useToolClip } from '../useClipTool'
import { MaskPainter } from './MaskPainter'
import { needsKey, needsSource } from './picture'

const blocked: MediaTool['blocked'] = (clip, media) =>
  needsKey('stability', 'Stability') ?? needsSource(clip, media)
/** A tool that sends a photo to the one service for all of them. */
const ofPhoto = (tool: Omit<MediaTool, 'kind' | 'blocked'> & Partial<MediaTool>): MediaTool => ({
  kind: 'image',
  blocked,
  ...tool,
})
const nameOf = ({ clip, media }: ToolTask, change: string) =>
  `${media?.name ?? clip.title ?? 'Bild'} (${change})`

/** What the service needs; it reads the words in English. */
async function begin({ clip, media, signal, step }: ToolTask, phase: string, ...words: string[]) {
  step('Lade Bild')
  const english = await Promise.all(words.map((text) => inEnglish(text, signal)))
  const file = await loadClipSourceFile(clip, media)
  const { stability } = await loadCloud()
  step(phase, 35)
  return { file, stability, words: english }
}

export const replaceInPicture = ofPhoto({
  id: 'picture-replace',
  title: 'Im Bild ersetzen',
  icon: 'find_replace',
  marker: 'aiReplace',
  about: () => 'Sucht etwas im Bild und zeigt etwas anderes an seiner Stelle. Das Bild geht zu Stability AI.',
  async work(task) {
    const title = 'Im Bild ersetzen'
    const what = await askWords({ title, label: 'Was soll ersetzt werden?', placeholder: 'der rote Ball' })
    const by = await askWords({ title, label: 'Was soll dort sein?', placeholder: 'eine Orange' })
    const { file, stability, words } = await begin(task, 'Ersetzen', what, by)
    const { url } = await stability.searchAndReplace(file, words[0]!, words[1]!)
    return { url, name: nameOf(task, by) }
  },
})

/** What was painted over, and in which picture. */
const painted = createStore<{ src: string; mask: File } | null>(null)

function Brush() {
  const [isOpen, setOpen] = useState(false)
  const chosen = useToolClip()
  const mask = useStoreSelector(painted)
  const src = chosen && clipSourceAddress(chosen.clip, chosen.media)
  if (!chosen || !src) return null
  return (
    <>
      <IconButton
        icon="brush"
        size="xs"
        active={mask?.src === src}
        title="Übermalen"
        onClick={() => setOpen(true)}
      />
      {isOpen && (
        <MaskPainter
          src={src}
          onDone={(file) => painted.set({ src, mask: file })}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}

export const eraseInPicture = ofPhoto({
  id: 'picture-erase',
  title: 'Radieren',
  icon: 'ink_eraser',
  marker: 'aiErase',
  choice: painted,
  Leading: Brush,
  blocked: (clip, media) =>
    blocked(clip, media) ??
    (painted.get()?.src === clipSourceAddress(clip, media)
      ? null
      : 'Zuerst übermalen, was weg soll (Pinsel-Symbol)'),
  about: () => 'Nimmt das Übermalte weg, oder malt etwas anderes dorthin. Das Bild geht zu Stability AI.',
  async work(task) {
    const { mask } = painted.get()!
    const said = await askText({
      title: 'Radieren',
      label: 'Was soll stattdessen dort sein?',
      placeholder: 'Leer lassen: nur der Hintergrund',
    })
    if (said === null) throw new JobCancelled()
    const { file, stability, words } = await begin(task, 'Radieren', said.trim())
    const { url } = await (words[0] ? stability.inpaint(file, mask, words[0]) : stability.erase(file, mask))
    // Another picture may have been painted over meanwhile.
    painted.set((now) => (now?.mask === mask ? null : now))
    return { url, name: nameOf(task, said.trim() || 'radiert') }
  },
})

/** What a clip shows of its picture, as it stands there: cropped, mirrored and laid on its side. */
async function asShown(file: File, props: ClipProps = {}): Promise<File> {
  const picture = await createImageBitmap(file)
  const turns = quarterTurns(props)
  const { x, y, ...part } = croppedPart(picture, props)
  const isCropped = part.width < picture.width || part.height < picture.height
  if (!(turns || isCropped || props.flipH || props.flipV)) return file
  const size = turns % 2 ? { width: part.height, height: part.width } : part
  const canvas = new OffscreenCanvas(Math.round(size.width), Math.round(size.height))
  const context = canvas.getContext('2d')!
  context.translate(canvas.width / 2, canvas.height / 2)
  context.rotate((turns * Math.PI) / 2)
  context.translate(-x, -y)
  context.scale(props.flipH ? -1 : 1, props.flipV ? -1 : 1)
  context.drawImage(picture, -picture.width / 2, -picture.height / 2)
  return new File([await canvas.convertToBlob()], file.name, { type: 'image/png' })
}

/** Pixels that a picture lacks at its sides to have a frame's shape. */
export function missingSides(picture: { width: number; height: number }, ratio: number) {
  const wide = Math.round((picture.height * ratio - picture.width) / 2)
  const high = Math.round((picture.width / ratio - picture.height) / 2)
  return wide > 0 ? { left: wide, right: wide } : high > 0 ? { up: high, down: high } : null
}

export const extendPicture = ofPhoto({
  id: 'picture-extend',
  title: 'Bild erweitern',
  icon: 'open_in_full',
  marker: 'aiExtend',
  isFilling: true,
  about: () => 'Malt das Bild an den Rändern weiter, bis es den Rahmen füllt. Es geht dafür zu Stability AI.',
  async work(task) {
    const { canvasWidth, canvasHeight } = task.project.state()
    const { file, stability } = await begin(task, 'Weitermalen')
    const shown = await asShown(file, task.clip.props)
    const sides = missingSides(await createImageBitmap(shown), canvasWidth / canvasHeight)
    if (!sides) throw new Error('Dieses Bild füllt den Rahmen schon.')
    const { url } = await stability.outpaint(shown, sides)
    return { url, name: nameOf(task, 'erweitert') }
  },
})

export const cutOutPicture = ofPhoto({
  id: 'picture-cutout',
  title: 'Freistellen',
  icon: 'content_cut',
  marker: 'aiBgRemove',
  isAnew: true,
  about: () => 'Nimmt den Hintergrund weg: Das Bild wird dort durchsichtig. Es geht dafür zu Stability AI.',
  async work(task) {
    const { file, stability } = await begin(task, 'Freistellen')
    const { url } = await stability.removeBackground(file)
    return { url, name: nameOf(task, 'freigestellt') }
  },
})

export const paintSketch = ofPhoto({
  id: 'picture-sketch',
  title: 'Skizze ausmalen',
  icon: 'draw',
  marker: 'aiSketch',
  isNewPicture: true,
  isAnew: true,
  about: () => 'Macht aus einer Skizze das Bild, das du beschreibst. Sie geht dafür zu Stability AI.',
  async work(task) {
    const what = await askWords({
      title: 'Skizze ausmalen',
      label: 'Was zeigt die Skizze?',
      placeholder: 'ein Fischerboot in der Abendsonne',
    })
    const { file, stability, words } = await begin(task, 'Ausmalen', what)
    const { url } = await stability.sketchToImage(file, words[0]!)
    return { url, name: nameOf(task, what) }
  },
})
