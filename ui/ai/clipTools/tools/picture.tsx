import type { MediaItem, TimelineClip } from '@/common/project'
import { loadCloud } from '@/making/generation'
import { hasKey } from '@/making/world/proxy'
import { setUpCloudinary } from '@/ui/ai/backends'
import type { MediaTool } from '../MediaTool'
import { clipSourceAddress, loadClipSourceFile } from '../source'

export const needsKey = (service: string, label: string): string | null =>
  hasKey(service) ? null : `${label}-API-Key fehlt (Einstellungen)`

export const needsSource = (clip: TimelineClip, media: MediaItem | null): string | null =>
  clipSourceAddress(clip, media) ? null : 'Clip hat keine Quelldatei'

export const imageUpscale: MediaTool = {
  id: 'upscaler',
  title: 'Upscaler',
  icon: 'image',
  marker: 'aiUpscale',
  kind: 'image',
  blocked: (clip, media) => needsKey('stability', 'Stability') ?? needsSource(clip, media),
  async work({ clip, media, signal, throwIfCancelled, setPhase, setProgress }) {
    setPhase('Lade Bild')
    const file = await loadClipSourceFile(clip, media)
    throwIfCancelled()
    setPhase('Hochskalieren')
    setProgress(35)
    const { upscaler } = await loadCloud()
    const { url } = await upscaler.upscaleImage(file, { signal }).catch((error) => {
      throwIfCancelled()
      console.warn('[Upscaler] API failed, falling back to local upscale:', error)
      return upscaler.localUpscale(file, 2)
    })
    setProgress(80)
    return { url, name: `${media?.name ?? clip.title ?? 'Bild'} (Upscaled)` }
  },
  note: ({ url }) => (
    <div className="flex items-center gap-2">
      {url && <img src={url} alt="Hochskaliert" className="size-10 rounded object-cover" />}
      Hochskaliert und zur Mediathek hinzugefügt.
    </div>
  ),
}

export const backgroundRemoval: MediaTool = {
  id: 'bg-remove',
  title: 'Hintergrund entfernen',
  icon: 'layers',
  marker: 'aiBgRemove',
  kind: 'video',
  blocked: (clip, media) => needsKey('runway', 'Runway') ?? needsSource(clip, media),
  async work({ clip, media, throwIfCancelled, setPhase, setProgress }) {
    setPhase('Lade Video')
    const file = await loadClipSourceFile(clip, media)
    throwIfCancelled()
    setPhase('Hintergrund entfernen')
    const { runwayTools } = await loadCloud()
    const { url } = await runwayTools.rotoscopeVideo(file, 'the main subject', {
      background: 'transparent',
      onProgress(percent) {
        throwIfCancelled()
        setProgress(percent)
      },
    })
    return { url, name: `${media?.name ?? 'Video'} (BG entfernt)` }
  },
}

const UNITS = ['B', 'KB', 'MB', 'GB']

/** 11.9 MB */
function formatByteSize(bytes?: number): string {
  if (!bytes) return '0 B'
  const unit = Math.min(UNITS.length - 1, Math.floor(Math.log(bytes) / Math.log(1024)))
  return `${Number((bytes / 1024 ** unit).toFixed(1))} ${UNITS[unit]}`
}

const PHASES = { uploading: 'Hochladen', compressing: 'Komprimieren', downloading: 'Ergebnis laden' } as const

export const compression: MediaTool = {
  id: 'compress',
  title: 'Komprimierung',
  icon: 'archive',
  marker: 'aiCompress',
  kind: 'video',
  blocked: needsSource,
  async work({ clip, media, signal, throwIfCancelled, setPhase, setProgress }) {
    await setUpCloudinary()
    throwIfCancelled()
    setPhase('Lade Video')
    const file = await loadClipSourceFile(clip, media)
    throwIfCancelled()
    setPhase('Komprimieren')
    const { cloudinary } = await loadCloud()
    const { url, originalSize, compressedSize } = await cloudinary.compressVideo(file, {
      preset: 'web-optimal',
      signal,
      onProgress({ phase, progress }) {
        throwIfCancelled()
        setProgress(progress)
        if (phase in PHASES) setPhase(PHASES[phase as keyof typeof PHASES])
      },
    })
    const marker = { savedBytes: originalSize - compressedSize }
    return { url, name: `${media?.name ?? 'Video'} (komprimiert)`, marker }
  },
  note: ({ savedBytes = 0 }) => savedBytes > 0 && `${formatByteSize(savedBytes)} gespart`,
}
