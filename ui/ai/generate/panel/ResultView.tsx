import { type ReactNode, useState } from 'react'
import {
  Button,
  ErrorBanner,
  ExpandButton,
  Icon,
  IconButton,
  PaneTitleBar,
  ProgressBar,
  VideoLightbox,
} from '@/ui/shell/kit'
import type { GenerationToolSpec } from '../tools'
import type { GenerationResult, MusicTaskTrack } from '../types'

interface ResultViewProps {
  spec: GenerationToolSpec
  result: GenerationResult | null
  running: boolean
  progress: number
  caption: string
  error: string | null
  title: string
  onAdd: (address: string, type: 'image' | 'video' | 'audio', title: string) => void
  onClear: () => void
}

const Centre = ({ children }: { children: ReactNode }) => (
  <div className="flex size-full flex-col items-center justify-center gap-3 px-6 text-center text-muted text-xs">
    {children}
  </div>
)

function Tracks({
  tracks,
  title,
  onAdd,
}: Pick<ResultViewProps, 'title' | 'onAdd'> & { tracks: MusicTaskTrack[] }) {
  return (
    <ul className="flex size-full flex-col justify-center gap-3 overflow-y-auto p-3">
      {tracks.map((track, index) => (
        <li key={track.id} className="flex flex-col gap-1.5 text-xs">
          <span className="truncate font-medium">{track.title || `Track ${index + 1}`}</span>
          {track.audioUrl && <audio controls src={track.audioUrl} className="h-8 w-full" />}
          <Button
            size="xs"
            variant="secondary"
            onClick={() => onAdd(track.audioUrl, 'audio', track.title || title)}
          >
            Zur Timeline
          </Button>
        </li>
      ))}
    </ul>
  )
}

function Media({ type, url, title }: { type: string; url: string; title: string }) {
  const [isLarge, setLarge] = useState(false)
  if (type === 'image') return <img src={url} alt={title} className="size-full object-contain" />
  if (type === 'audio')
    return (
      <Centre>
        <audio controls src={url} className="w-full" />
      </Centre>
    )
  return (
    <>
      <video controls controlsList="nofullscreen" src={url} className="size-full object-contain" />
      <ExpandButton onClick={() => setLarge(true)} />
      {isLarge && <VideoLightbox src={url} title={title} onClose={() => setLarge(false)} />}
    </>
  )
}

function Content(props: ResultViewProps) {
  const { spec, result, running, progress, caption, error, title, onAdd, onClear } = props
  if (error)
    return (
      <div className="size-full overflow-y-auto p-3">
        <ErrorBanner error={error} />
      </div>
    )
  if (running)
    return (
      <Centre>
        <span role="status">{caption || 'Wird generiert…'}</span>
        <ProgressBar value={progress > 0 ? progress / 100 : null} label={spec.label} className="w-full" />
        <Button size="xs" variant="secondary" onClick={onClear}>
          Abbrechen
        </Button>
      </Centre>
    )
  if (result?.tracks?.length) return <Tracks tracks={result.tracks} title={title} onAdd={onAdd} />
  if (result?.url) return <Media type={result.type} url={result.url} title={title} />
  return (
    <Centre>
      <Icon name={spec.icon} size={40} className="opacity-40" />
    </Centre>
  )
}

export function GenerationResultView(props: ResultViewProps) {
  const { spec, result, running, progress, title, onAdd, onClear } = props
  const hasResult = Boolean(result?.url || result?.tracks?.length)
  return (
    <section className="flex min-h-36 flex-1 flex-col overflow-hidden rounded-xl border border-line">
      <PaneTitleBar
        title="Ergebnis"
        icon={hasResult ? undefined : spec.icon}
        subtitle={running && progress > 0 ? `${Math.round(progress)} %` : undefined}
        actions={
          hasResult && (
            <>
              {result?.url && result.downloadName && (
                <a
                  href={result.url}
                  download={result.downloadName}
                  className="px-2 text-accent text-xs hover:underline"
                >
                  Speichern
                </a>
              )}
              <IconButton icon="delete" size="xs" title="Ergebnis entfernen" onClick={onClear} />
              {result?.url && result.type !== 'audio-tracks' && (
                <Button
                  size="xs"
                  variant="secondary"
                  onClick={() => onAdd(result.url, result.type as 'image' | 'video' | 'audio', title)}
                >
                  Zur Timeline
                </Button>
              )}
            </>
          )
        }
      />
      <div className="relative min-h-0 flex-1 bg-surface-0">
        <Content {...props} />
      </div>
    </section>
  )
}
