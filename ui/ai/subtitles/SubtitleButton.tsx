import { messageOf } from '@/common/basics'
import { useAiJob } from '@/ui/ai/clipTools'
import { useEditorSelector } from '@/ui/editor/state'
import { IconButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { hasSubtitleSource } from './spokenSound'

/** Writes captions from what is said on the timeline. */
export function SubtitleButton() {
  const canRun = useEditorSelector(hasSubtitleSource)
  const job = useAiJob('subtitles')

  const run = () =>
    job.run(
      async ({ project, signal, setPhase }) => {
        globalToast.info('Untertitel-Generierung gestartet…')
        try {
          const { generateSubtitles } = await import('./generateSubtitles')
          const { chunkCount } = await generateSubtitles({
            project: { ...project, signal },
            language: 'de',
            onProgress(text) {
              setPhase(text.replace(/…$/, ''))
              globalToast.info(text)
            },
          })
          globalToast.success(`${chunkCount} Untertitel zur Timeline hinzugefügt`)
        } catch (error) {
          throw new Error(messageOf(error) || 'Untertitel-Generierung fehlgeschlagen')
        }
      },
      { clipId: null, title: 'Untertitel-Generierung' },
    )

  return (
    <IconButton
      icon="subtitles"
      title={job.running ? 'Untertitel werden generiert…' : 'Untertitel generieren'}
      active={job.running}
      disabled={job.running || !canRun}
      onClick={() => void run()}
    />
  )
}
