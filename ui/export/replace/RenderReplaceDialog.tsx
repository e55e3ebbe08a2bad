import { useEffect, useRef, useState } from 'react'
import { messageOf, withComma } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { Button, ChoiceRow, DialogFooter, Modal, WorkProgress } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { HDR_FORMATS, lightOf, needsAlpha, RENDER_REPLACE_FORMATS, type RenderFormat } from './clipFilm'
import { renderAndReplace } from './renderClip'
import { chosenClip } from './store'

/** Has a heavy clip play as a film of its own, until the original is wanted back. */
export function RenderReplaceDialog({ onClose }: { onClose: () => void }) {
  const editor = useEditor()
  const chosen = useStoreSelector(chosenClip)
  const clip = useEditorSelector(({ tracks }) =>
    tracks.flatMap(({ clips }) => clips).find(({ id }) => id === chosen?.id),
  )
  const [isOver] = useState(() => Boolean(clip) && needsAlpha(editor.getState(), clip!))
  const [isBright] = useState(() => Boolean(clip && lightOf(editor.getState(), clip)))
  const formats =
    isBright && !isOver ? HDR_FORMATS : RENDER_REPLACE_FORMATS.filter(({ hasAlpha }) => hasAlpha || !isOver)
  const [format, setFormat] = useState<RenderFormat>(isOver ? 'webm' : 'mp4')
  const [progress, setProgress] = useState<{ percent: number; isWaiting?: boolean } | null>(null)
  const stop = useRef<AbortController>(null)
  useEffect(() => () => stop.current?.abort(), [])
  if (!clip) return null

  const isRendered = Boolean(clip.renderedFrom)
  const isRendering = progress !== null
  const render = async () => {
    stop.current = new AbortController()
    setProgress({ percent: 0 })
    try {
      await renderAndReplace(editor, clip, { format, signal: stop.current.signal, onProgress: setProgress })
      onClose()
    } catch (error) {
      setProgress(null)
      if (stop.current.signal.aborted) return
      console.error('Render and Replace failed:', error)
      globalToast.error(messageOf(error) ? inWords(error) : 'Render & Replace fehlgeschlagen')
    }
  }
  const restore = () => {
    editor.dispatch({ type: 'RESTORE_RENDERED_CLIP', payload: { clipId: clip.id } })
    if (clip.isReversed)
      globalToast.info(
        'Das Original läuft wieder wie vor dem Rendern. „Rückwärts“ kannst du dort neu einschalten.',
      )
    onClose()
  }
  const facts = {
    Clip: clip.title || clip.name || clip.id,
    Dauer: `${withComma(clip.duration, 2)} s`,
    Effekte: `${(clip.effectInstances ?? clip.effects ?? []).length}`,
    ...(isRendered && { Status: 'Vorgerendert' }),
  }
  return (
    <Modal
      size="md-wide"
      title="Rendern und ersetzen"
      icon="movie_edit"
      busy={isRendering}
      onClose={onClose}
      footer={
        <DialogFooter>
          {isRendered ? (
            <Button size="md" onClick={restore}>
              Original wiederherstellen
            </Button>
          ) : (
            <Button size="md" disabled={isRendering} onClick={() => void render()}>
              {isRendering ? 'Wird gerendert…' : 'Rendern und ersetzen'}
            </Button>
          )}
        </DialogFooter>
      }
    >
      <dl className="grid grid-cols-[96px_1fr] rounded-lg bg-text/5 p-3 text-xs leading-5">
        {Object.entries(facts).map(([name, value]) => (
          <div key={name} className="contents">
            <dt className="text-muted">{name}</dt>
            <dd className="truncate">{value}</dd>
          </div>
        ))}
      </dl>
      {!isRendered && clip.type !== 'audio' && (
        <ChoiceRow
          label="Ausgabeformat"
          fullWidth
          value={format}
          options={formats}
          disabled={isRendering}
          onChange={setFormat}
        />
      )}
      {!isRendered && isBright && isOver && (
        <p className="text-warning text-xs">
          Der Clip ist HDR, sein Film wäre es nicht: Über anderen Clips muss er durchsichtig sein können.
        </p>
      )}
      {isRendering && (
        <WorkProgress
          text={
            progress.isWaiting
              ? 'Wartet auf andere Exporte…'
              : `Wird gerendert… ${Math.min(99, Math.round(progress.percent))}%`
          }
          share={progress.percent / 100}
          onStop={() => stop.current?.abort()}
        />
      )}
    </Modal>
  )
}
