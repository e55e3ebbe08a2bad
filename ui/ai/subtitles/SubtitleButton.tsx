import { useRef } from 'react'
import { messageOf } from '@/common/basics'
import { CLIP_FILES } from '@/common/media'
import { useAiJob } from '@/ui/ai/clipTools'
import { askConfirm } from '@/ui/editor/kit'
import { importMediaFiles } from '@/ui/editor/media'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { MenuButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { areFromElsewhere } from './placeCaptions'
import { hasSubtitleSource } from './spokenSound'

const REPLACE = {
  title: 'Untertitel ersetzen?',
  text: 'Die vorhandenen Untertitel sind offenbar in einer anderen Sprache. Ohne „Ersetzen“ bleiben sie, und die neuen kommen auf eine eigene Spur.',
  confirmLabel: 'Ersetzen',
}

const GENERATE = {
  title: 'Trotzdem generieren?',
  text: 'Es gibt schon Untertitel, die nicht aus der Sprache gemacht sind. Steht dort bereits, was gesprochen wird, kommt nichts dazu, und es kostet trotzdem. Blende ihre Spur vorher aus, wenn du neue daneben willst.',
  confirmLabel: 'Generieren',
}

const FILES = CLIP_FILES.captions.map((extension) => `.${extension}`).join(', ')

/** Brings captions in: from a file, or written from what is said on the timeline. */
export function SubtitleButton() {
  const editor = useEditor()
  const canRun = useEditorSelector(hasSubtitleSource)
  const job = useAiJob('subtitles')
  const chooser = useRef<HTMLInputElement>(null)

  const run = async () => {
    if (areFromElsewhere(editor.getState().tracks) && !(await askConfirm(GENERATE))) return
    await job.run(
      async ({ project, signal, setPhase }) => {
        globalToast.info('Untertitel-Generierung gestartet…')
        try {
          const { generateSubtitles } = await import('./generateSubtitles')
          const { chunkCount } = await generateSubtitles({
            project: { ...project, signal },
            askToReplace: () => askConfirm(REPLACE),
            onProgress(text) {
              setPhase(text.replace(/…$/, ''))
              globalToast.info(text)
            },
          })
          globalToast.success(`${chunkCount} Untertitel zur Timeline hinzugefügt`)
        } catch (error) {
          throw messageOf(error) ? error : new Error('Untertitel-Generierung fehlgeschlagen')
        }
      },
      { clipId: null, title: 'Untertitel-Generierung' },
    )
  }

  return (
    <>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={FILES}
        aria-label="Untertiteldatei"
        onChange={({ target }) => {
          if (target.files?.length) void importMediaFiles(target.files, editor)
          target.value = ''
        }}
      />
      <MenuButton
        icon="subtitles"
        title={job.running ? 'Untertitel werden generiert…' : 'Untertitel generieren'}
        active={job.running || undefined}
        disabled={job.running}
        menuWidth={300}
        entries={[
          {
            label: `Aus Datei einfügen (${FILES})…`,
            icon: 'folder_open',
            onSelect: () => chooser.current?.click(),
          },
          {
            label: 'Aus Sprache generieren (AssemblyAI, kostet)',
            icon: 'mic',
            disabled: !canRun,
            title: canRun ? undefined : 'Im Film ist nichts zu hören.',
            onSelect: () => void run(),
          },
        ]}
      />
    </>
  )
}
