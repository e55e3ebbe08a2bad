import { useState } from 'react'
import { isRecord } from '@/common/basics'
import { toLocalMediaUrl } from '@/common/media'
import { inWords } from '@/common/reasons'
import type { SavedFile, SavedItem } from '@/making/chat/saved'
import { cx, ExpandButton, Modal, PlainButton, SmallButton, useLoaded, VideoLightbox } from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import { tellRefusal } from '@/ui/shell/toast'
import { dataSections, readContents, type SavedContents, textTabs } from './contents'

/** A field's text is made only while somebody looks at it: analyses are large. */
function JsonFieldDetails({ name, value }: { name: string; value: unknown }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <details onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary className="cursor-pointer py-0.5 font-mono text-xs hover:text-accent">{name}</summary>
      {isOpen && (
        <pre className="max-h-80 overflow-y-auto rounded-md bg-surface p-2 text-[11px] whitespace-pre-wrap select-text wrap-anywhere">
          {typeof value === 'string' ? value : JSON.stringify(value, null, 2)}
        </pre>
      )}
    </details>
  )
}

function JsonDetails({ label, data }: { label: string; data: unknown }) {
  if (data === null || data === undefined) return null
  const fields = isRecord(data) ? Object.entries(data) : [[label, data] as const]
  return (
    <details className="rounded-lg border border-line px-3 py-2">
      <summary className="cursor-pointer text-[13px] font-medium">{label}</summary>
      <div className="pt-2">
        {fields.map(([name, value]) => (
          <JsonFieldDetails key={name} name={name} value={value} />
        ))}
      </div>
    </details>
  )
}

const ROLE_LABELS: Readonly<Record<SavedFile['role'], string>> = {
  edited_video: 'Fertiges Video',
  reference_video: 'Referenzvideo',
  target_video: 'Zielvideo',
  video: 'Video',
}

function Videos({ files }: { files: readonly SavedFile[] }) {
  const [large, setLarge] = useState<SavedFile | null>(null)
  const made = files.filter(({ role }) => role === 'edited_video')
  return (
    <div className="flex flex-col gap-4">
      {[...made, ...files.filter((file) => !made.includes(file))].map((file) => (
        <figure key={file.path}>
          <figcaption className="pb-1 text-muted text-xs">
            {[ROLE_LABELS[file.role] ?? file.role, file.fileName].filter(Boolean).join(' · ')}
          </figcaption>
          <div className="relative">
            <video
              controls
              controlsList="nofullscreen"
              preload="metadata"
              src={toLocalMediaUrl(file.path) ?? undefined}
              className="max-h-80 w-full rounded-md bg-black"
            />
            <ExpandButton className="absolute top-2 right-2" onClick={() => setLarge(file)} />
          </div>
        </figure>
      ))}
      {large && (
        <VideoLightbox
          src={toLocalMediaUrl(large.path)!}
          title={large.fileName || ROLE_LABELS[large.role]}
          onClose={() => setLarge(null)}
        />
      )}
    </div>
  )
}

const VIDEOS = 'Videos'
const ALL_DATA = 'Alle Daten'

function Contents({ item, contents }: { item: SavedItem; contents: SavedContents }) {
  const [tab, setTab] = useState<string | null>(null)
  const texts = textTabs(item, contents)
  const tabs = [...texts.map(({ label }) => label), ...(item.files.length > 0 ? [VIDEOS] : []), ALL_DATA]
  const active = tab ?? tabs[0]!
  const text = texts.find(({ label }) => label === active)?.text
  return (
    <>
      <div role="tablist" className="flex flex-wrap gap-1.5 pb-3">
        {tabs.map((label) => (
          <PlainButton
            key={label}
            role="tab"
            aria-selected={label === active}
            onClick={() => setTab(label)}
            className={cx(
              'h-7 rounded-full border px-3 text-xs',
              label === active ? 'border-accent bg-accent/15 text-accent' : 'border-line hover:bg-text/8',
            )}
          >
            {label}
          </PlainButton>
        ))}
      </div>
      {active === VIDEOS && <Videos files={item.files} />}
      {active === ALL_DATA && (
        <div className="flex flex-col gap-2">
          {dataSections(item, contents).map(({ label, data }) => (
            <JsonDetails key={label} label={label} data={data} />
          ))}
        </div>
      )}
      {text !== undefined &&
        (text.trim() ? <Markdown text={text} /> : <p className="text-muted text-[13px]">Leer.</p>)}
    </>
  )
}

export function SavedItemDialog({ item, onClose }: { item: SavedItem; onClose: () => void }) {
  const read = useLoaded(() => readContents(item).catch(inWords), item)
  const isRead = typeof read === 'object'
  return (
    <Modal
      title={item.name}
      icon="bookmarks"
      width={820}
      onClose={onClose}
      headerActions={
        item.dir && (
          <SmallButton
            variant="ghost"
            onClick={() => void tellRefusal(globalThis.desktopApi?.shell.openPath(item.dir))}
          >
            Ordner öffnen
          </SmallButton>
        )
      }
    >
      <div className="max-h-[70vh] overflow-y-auto">
        {isRead ? (
          <Contents item={item} contents={read} />
        ) : (
          <p className={cx('text-[13px]', read ? 'text-error' : 'text-muted')}>
            {read ? `Konnte nicht gelesen werden: ${read}` : 'Lädt…'}
          </p>
        )}
      </div>
    </Modal>
  )
}
