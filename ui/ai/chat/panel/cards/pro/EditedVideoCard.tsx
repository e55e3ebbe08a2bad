import { lazy, Suspense, useState } from 'react'
import { OldFilmNote } from '@/ui/export'
import { Button, Icon, SmallButton, VideoLightbox, VideoPreviewBox, WorkProgress } from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import { SavedStyleNotice, SaveStyleButton, styleRefOf, useSaveStyle } from '../../../saved'
import type { CardProps } from '../../useChatActions'
import { CardFrame, Outcome } from '../CardFrame'
import { RunElapsedBadge } from '../RunElapsedBadge'
import { FileButton, sizeOf } from './FileButton'
import { comesLater, withoutVideo } from './withoutVideo'

const PublishVideoDialog = lazy(async () => ({
  default: (await import('@/ui/publishing')).PublishVideoDialog,
}))

const AGAIN = 'Das Projekt so, wie es jetzt gespeichert ist, neu rendern — die alte Datei wird gelöscht'
const MAKE = 'Den gespeicherten Schnitt hier zu einem Video rendern — ohne den Editor'

/** A finished film: to watch, to make again, to open as a project, and to post. */
export function EditedVideoCard(props: CardProps<'pro_video'>) {
  const { message, onOpenProject, onRetryRender, onStopRender } = props
  const [isLarge, setLarge] = useState(false)
  const [isPosting, setPosting] = useState(false)
  const [looks, setLooks] = useState(0)
  const { localProject, projectMissing = false, isProcessing = false, outputPath, isCut = true } = message
  const { downloadName, statusText, droppedClips = [], engineNotice, summary } = message
  const styleRef = styleRefOf(message)
  const style = useSaveStyle(styleRef)
  const project = localProject?.path || message.projectId || null
  const video = message.videoUrl || message.outputUrl || null
  const canRender = Boolean(project && !projectMissing && (isCut || video))
  const isAgain = Boolean(outputPath || message.videoError)
  const retry = () => {
    setPosting(false)
    onRetryRender(message)
  }
  const renew = canRender ? retry : undefined
  const look = () => setLooks(looks + 1)
  const files = (
    <>
      <FileButton message={message} video={video} />
      {outputPath && (
        <SmallButton title="Auf YouTube, Instagram oder TikTok posten" onClick={() => setPosting(true)}>
          <Icon name="share" size={14} />
          Posten
        </SmallButton>
      )}
    </>
  )
  return (
    <CardFrame
      icon="movie"
      title={`Schritt 6 — ${video ? 'Render fertig' : isCut ? 'Schnitt im Projekt' : 'Schnitt nicht fertig'}`}
      aside={<RunElapsedBadge message={message} running={false} />}
    >
      <div className="flex flex-wrap gap-1.5 empty:hidden" onPointerEnter={look}>
        {video && canRender && (
          <SmallButton title={AGAIN} disabled={isProcessing} onClick={retry}>
            <Icon name="refresh" size={14} />
            {isProcessing ? 'läuft…' : 'Neu rendern'}
          </SmallButton>
        )}
        {project && onOpenProject && !projectMissing && (
          <SmallButton
            title="Dieses Video als Projekt öffnen und bearbeiten"
            onClick={() => onOpenProject(project)}
          >
            <Icon name="folder_open" size={14} />
            Projekt öffnen
          </SmallButton>
        )}
        {files}
        {styleRef && <SaveStyleButton style={style} />}
      </div>
      {isProcessing ? (
        <WorkProgress
          text={statusText || (video ? 'Video wird neu erzeugt…' : 'Video wird erzeugt…')}
          onStop={onStopRender && (() => onStopRender(message.id))}
        />
      ) : video ? (
        // Who comes to see it is told what it lacks by then: cards of old chats ask for no project.
        <div className="flex flex-col gap-2" onPointerEnter={look}>
          <VideoPreviewBox
            src={video}
            height={240}
            label={outputPath || downloadName}
            onExpand={() => setLarge(true)}
          />
          {looks > 0 && <OldFilmNote key={looks} film={message} onRenew={renew} />}
        </div>
      ) : (
        <p className="wrap-anywhere">{withoutVideo(message, canRender)}</p>
      )}
      {video && !isProcessing && message.videoError && (
        <p role="alert" className="text-error text-xs wrap-anywhere">
          Das neue Video konnte nicht gerendert werden: {message.videoError}
        </p>
      )}
      {!video && canRender && !comesLater(message) && (
        <Button className="self-start" title={MAKE} disabled={isProcessing} onClick={retry}>
          <Icon name={isAgain ? 'refresh' : 'movie'} size={16} />
          {isProcessing ? 'läuft…' : isAgain ? 'Video erneut erzeugen' : 'Video erzeugen'}
        </Button>
      )}
      {projectMissing && (
        <Outcome icon="folder_off">
          {`Der Projektordner zu diesem Schnitt existiert nicht mehr.${video ? ' Das Video lässt sich weiterhin ansehen.' : ''}`}
        </Outcome>
      )}
      {droppedClips.length > 0 && (
        <p className="flex items-start gap-2 text-warning text-xs">
          <Icon name="warning" size={16} />
          {`${droppedClips.length} Clip(s) konnten nicht vollständig gerendert werden — im Projekt sind sie vorhanden: ${droppedClips.join(', ')}`}
        </p>
      )}
      {engineNotice && <Outcome icon="info">{engineNotice}</Outcome>}
      <SavedStyleNotice item={style.item} />
      {summary && <Markdown text={summary} />}
      {isLarge && video && (
        <VideoLightbox
          src={video}
          title={[downloadName || outputPath || 'Video', sizeOf(message)].filter(Boolean).join(' · ')}
          actions={files}
          onClose={() => setLarge(false)}
        />
      )}
      {isPosting && (
        <Suspense fallback={null}>
          <PublishVideoDialog message={message} onRenew={renew} onClose={() => setPosting(false)} />
        </Suspense>
      )}
    </CardFrame>
  )
}
