import { useEffect, useState } from 'react'
import type { Vdm2Record } from '@/common/analysis'
import { messageOf } from '@/common/basics'
import { filePathOf } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { buildMarkdownReport } from '@/making/analysis'
import { listSaved, saveItem } from '@/making/chat/saved'
import { describeVideoAt } from '@/making/generation'
import { Button, Icon } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

const PART = 'analysis'

/** Keeps an analysis together with its video, so that films and chats can start from it. */
export function SaveAnalysis({ item, record }: { item: MediaItem; record: Vdm2Record }) {
  const [state, setState] = useState<'idle' | 'saving' | 'saved'>('idle')
  const { id, name } = item
  const { createdAt } = record
  useEffect(() => {
    void listSaved('target_analysis').then((items) => {
      // One that was made anew can be saved, too.
      const isOlder = (savedAt: string) => Date.parse(savedAt) < Date.parse(createdAt ?? '')
      const isSaved = items.some(
        ({ source, createdAt: savedAt }) =>
          source.requestId === id && source.part === PART && !isOlder(savedAt),
      )
      setState(isSaved ? 'saved' : 'idle')
    })
  }, [id, createdAt])
  const path = filePathOf(item.path || item.url)
  if (!path) return null
  const save = async () => {
    setState('saving')
    try {
      const { thumbnailUrl } = await describeVideoAt(path, name)
      const summary = buildMarkdownReport(record, { toc: false, includeEmpty: false })
      await saveItem({
        kind: 'target_analysis',
        name: `Ziel: ${name}`,
        payload: JSON.stringify({ ...record, deep_analysis_markdown: summary }),
        files: [{ role: 'video', path, uploadName: name }],
        thumbnail: thumbnailUrl,
        summary,
        source: { requestId: id, part: PART, prompt: '' },
      })
      setState('saved')
    } catch (error) {
      setState('idle')
      globalToast.error(`Speichern fehlgeschlagen: ${messageOf(error)}`)
    }
  }
  return (
    <Button
      variant="ghost"
      size="md"
      disabled={state !== 'idle'}
      title={state === 'saved' ? 'Gespeichert — liegt im Dashboard unter „Gespeichert“' : undefined}
      onClick={() => void save()}
    >
      <Icon name={state === 'saved' ? 'bookmark_added' : 'bookmark_add'} />
      {state === 'saved' ? 'Gespeichert' : 'Analyse speichern'}
    </Button>
  )
}
