import { formatBytes } from '@/common/basics'
import type { MediaItem, TimelineClip } from '@/common/project'
import { playedSourceLength } from '@/common/speed'
import { createStore } from '@/common/store'
import { loadCloud, ROTO_BACKGROUNDS, ROTO_SUBJECT_PRESETS, unfitToChange } from '@/making/generation'
import { inEnglish } from '@/making/model'
import type { Sendable } from '@/making/world/media'
import { hasKey } from '@/making/world/proxy'
import { explainFailure, ServiceError } from '@/making/world/services'
import { setUpCloudinary } from '@/ui/ai/backends'
import { MenuButton } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { askWords } from '../askWords'
import { changedFilm, filmOfShown } from '../bringHome'
import type { MadeByTool, MediaTool } from '../MediaTool'
import { clipSource, clipSourceAddress, loadClipSourceFile, withFilm } from '../source'

export const needsKey = (service: string, label: string): string | null =>
  hasKey(service) ? null : `${label}-API-Key fehlt (Einstellungen)`

export const needsSource = (clip: TimelineClip, media: MediaItem | null): string | null =>
  clipSourceAddress(clip, media) ? null : 'Clip hat keine Quelldatei'

export const needsSound = (clip: TimelineClip, media: MediaItem | null): string | null =>
  needsSource(clip, media) ?? (media?.hasAudio === false ? 'Clip hat keinen Ton' : null)

export const imageUpscale: MediaTool = {
  id: 'upscaler',
  title: 'Upscaler',
  icon: 'image',
  marker: 'aiUpscale',
  kind: 'image',
  isAnew: true,
  blocked: (clip, media) => needsKey('stability', 'Stability') ?? needsSource(clip, media),
  about: () => 'Macht das Bild größer und schärfer. Es geht dafür zu Stability AI.',
  async work({ clip, media, signal, throwIfCancelled, step }) {
    step('Lade Bild')
    const file = await loadClipSourceFile(clip, media)
    step('Hochskalieren', 35)
    const { upscaler } = await loadCloud()
    let reason: string | undefined
    const { url } = await upscaler.upscaleImage(file, { signal }).catch((error) => {
      throwIfCancelled()
      // Of a large photo this computer would work for minutes, and nobody would see more in it.
      if (!(error instanceof ServiceError)) throw error
      console.warn('[Upscaler] API failed, falling back to local upscale:', error)
      reason = explainFailure(error)
      return upscaler.localUpscale(file, 2)
    })
    step(null, 80)
    return { url, name: `${media?.name ?? clip.title ?? 'Bild'} (Upscaled)`, marker: { reason } }
  },
  note: ({ url, reason }) => (
    <div className="flex items-center gap-2">
      {url && <img src={url} alt="Hochskaliert" className="size-10 rounded object-cover" />}
      {reason
        ? `Auf diesem Computer vergrößert und zur Mediathek hinzugefügt. ${reason}`
        : 'Hochskaliert und zur Mediathek hinzugefügt.'}
    </div>
  ),
}

/** What stays of a film, and what stands behind it. */
const roto = createStore({ subject: 'the main subject', background: 'transparent' })

function RotoChoice() {
  const { subject, background } = useStoreSelector(roto)
  const set = (part: Partial<ReturnType<typeof roto.get>>) => roto.set((all) => ({ ...all, ...part }))
  return (
    <MenuButton
      icon="tune"
      size="xs"
      title="Was bleibt, und was dahinter ist"
      entries={[
        { heading: 'Es bleibt' },
        ...ROTO_SUBJECT_PRESETS.map(({ label, prompt }) => ({
          label,
          checked: prompt === subject,
          onSelect: () => set({ subject: prompt }),
        })),
        { heading: 'Dahinter' },
        ...[{ id: 'transparent', label: 'Nichts (durchsichtig)' }, ...ROTO_BACKGROUNDS].map(
          ({ id, label }) => ({
            label,
            checked: id === background,
            onSelect: () => set({ background: id }),
          }),
        ),
      ]}
    />
  )
}

/** Whoever sends an hour would wait for minutes, only to be refused. */
const changeable: MediaTool['blocked'] = (clip, media) =>
  needsKey('runway', 'Runway') ?? needsSource(clip, media) ?? unfitToChange(playedSourceLength(clip))

export const backgroundRemoval: MediaTool = {
  id: 'bg-remove',
  title: 'Hintergrund entfernen',
  icon: 'layers',
  marker: 'aiBgRemove',
  kind: 'video',
  isAnew: true,
  blocked: changeable,
  Leading: RotoChoice,
  about: () => 'Lässt vom Video nur das, was du wählst. Es geht dafür zu Runway.',
  async work(task) {
    const { media, step } = task
    step('Lade Video')
    const { runwayTools } = await loadCloud()
    const { subject, background } = roto.get()
    const made = await changedFilm(task, `${media?.name ?? 'Video'} (BG entfernt)`, ({ file }, take) => {
      step('Hintergrund entfernen')
      return runwayTools.rotoscopeVideo(file, subject, {
        background,
        take,
        onProgress: (percent) => step(null, percent),
      })
    })
    // The service can't make anything transparent: it paints it green.
    return background === 'transparent' ? { ...made, marker: { ...made.marker, effect: 'ultraKey' } } : made
  },
}

export const objectRemoval: MediaTool = {
  id: 'object-remove',
  title: 'Objekt entfernen',
  icon: 'ink_eraser',
  marker: 'aiErase',
  kind: 'video',
  blocked: changeable,
  about: () => 'Nimmt etwas, das du beschreibst, aus dem Film. Er geht dafür zu Runway.',
  async work(task) {
    const { media, signal, step } = task
    const what = await askWords({
      title: 'Objekt entfernen',
      label: 'Was soll weg?',
      placeholder: 'das parkende Auto',
    })
    step('Lade Video')
    const words = await inEnglish(what, signal)
    const { runwayTools } = await loadCloud()
    return changedFilm(task, `${media?.name ?? 'Video'} (ohne ${what})`, ({ file }, take) => {
      step('Entfernen')
      return runwayTools.removeObjectFromVideo(file, words, {
        take,
        onProgress: (percent) => step(null, percent),
      })
    })
  },
}

const PHASES: Partial<Record<string, string>> = {
  uploading: 'Hochladen',
  compressing: 'Komprimieren',
  downloading: 'Ergebnis laden',
}

export const compression: MediaTool = {
  id: 'compress',
  isHeard: true,
  title: 'Komprimierung',
  icon: 'archive',
  marker: 'aiCompress',
  kind: 'video',
  isAnew: true,
  blocked: needsSource,
  about: () => 'Macht die Datei kleiner. Das Video geht dafür zu Cloudinary.',
  async work(task) {
    const { clip, media, signal, step } = task
    await setUpCloudinary()
    step('Lade Video')
    const { cloudinary } = await loadCloud()
    const file = await clipSource(clip, media)
    let savedBytes = 0
    async function compress(film: Sendable) {
      step('Komprimieren')
      const { url, compressedSize } = await cloudinary.compressVideo(film, {
        preset: 'web-optimal',
        isUpright: (media?.height ?? 0) > (media?.width ?? 0),
        signal,
        onProgress: ({ phase, progress }) => step(PHASES[phase] ?? null, progress),
      })
      savedBytes = Math.min(file.size, film.size) - compressedSize
      return { url }
    }
    const name = `${media?.name ?? 'Video'} (komprimiert)`
    const whole = { file, seconds: media?.duration, traits: media?.traits }
    const made: MadeByTool =
      file.size > cloudinary.LARGEST_FILM
        ? await filmOfShown(task, name, (part) => compress(part.file))
        : { ...(await withFilm(whole, compress)), name }
    return { ...made, marker: { ...made.marker, savedBytes } }
  },
  note: ({ savedBytes = 0 }) => savedBytes > 0 && `${formatBytes(savedBytes, '.')} gespart`,
}
