import { type ReactNode, useState } from 'react'
import {
  ErrorBanner,
  ExpandButton,
  Icon,
  IconButton,
  ImageLightbox,
  PaneTitleBar,
  ProgressBar,
  SmallButton,
  VideoLightbox,
} from '@/ui/shell/kit'
import type { MadeMedium } from '../jobs/keep'
import type { GenerationJob } from '../jobs/run'
import type { GenerationToolSpec } from '../tools'

interface ResultViewProps {
  spec: GenerationToolSpec
  job: GenerationJob
  onAdd: (made: MadeMedium) => void
  /** Makes a larger one of a picture. */
  onEnlarge: (made: MadeMedium) => void
  onClear: () => void
}

const Centre = ({ children }: { children: ReactNode }) => (
  <div className="flex size-full flex-col items-center justify-center gap-3 px-6 text-center text-muted text-xs">
    {children}
  </div>
)

function Media({ type, url, title }: MadeMedium) {
  const [isLarge, setLarge] = useState(false)
  if (type === 'audio')
    return (
      <Centre>
        <audio controls src={url} className="w-full" />
      </Centre>
    )
  const isImage = type === 'image'
  const Lightbox = isImage ? ImageLightbox : VideoLightbox
  return (
    <>
      {isImage ? (
        <img src={url} alt={title} className="size-full object-contain" />
      ) : (
        <video controls controlsList="nofullscreen" src={url} className="size-full object-contain" />
      )}
      <ExpandButton className="absolute top-2 right-2" onClick={() => setLarge(true)} />
      {isLarge && <Lightbox src={url} title={title} onClose={() => setLarge(false)} />}
    </>
  )
}

function Content({ spec, job, onClear }: ResultViewProps) {
  const { running, progress, caption, error, made } = job
  if (error)
    return (
      <div className="size-full overflow-y-auto p-3">
        <ErrorBanner error={error} onDismiss={onClear} />
      </div>
    )
  if (running)
    return (
      <Centre>
        <span role="status">{caption || 'Wird generiert…'}</span>
        <ProgressBar value={progress > 0 ? progress / 100 : null} label={spec.label} className="w-full" />
        <span>Du kannst weiterarbeiten: Das Ergebnis kommt in die Medien seines Projekts.</span>
        <SmallButton onClick={onClear}>Abbrechen</SmallButton>
      </Centre>
    )
  if (made) return <Media {...made} />
  return (
    <Centre>
      <Icon name={spec.icon} size={40} className="opacity-40" />
    </Centre>
  )
}

export function GenerationResultView(props: ResultViewProps) {
  const { spec, job, onAdd, onEnlarge, onClear } = props
  const { running, progress, made, downloadName, original } = job
  return (
    <section className="flex min-h-36 flex-1 flex-col overflow-hidden rounded-xl border border-line">
      <PaneTitleBar
        {...(!made && { title: 'Ergebnis', icon: spec.icon })}
        subtitle={running && progress > 0 ? `${Math.round(progress)} %` : undefined}
        actions={
          made && (
            <>
              {downloadName && (
                <a href={made.url} download={downloadName} title="Speichern" className="flex p-1 text-accent">
                  <Icon name="download" size={16} />
                </a>
              )}
              {made.type === 'image' && (
                <IconButton
                  icon="photo_size_select_large"
                  size="xs"
                  title="Hochskalieren"
                  onClick={() => onEnlarge(original ?? made)}
                />
              )}
              <IconButton icon="close" size="xs" title="Ergebnis schließen" onClick={onClear} />
              <SmallButton onClick={() => onAdd(made)}>Zur Timeline</SmallButton>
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
