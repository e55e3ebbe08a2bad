/*
 * Shows the project's media that match the active bin and the search text, and turns clicks, keys,
 * drags and chosen files into editor actions. useFoundMedia narrows by bin and name; its result is
 * narrowed again by type and cut to the pages shown so far. The wider result still serves the
 * empty state, the menu and the selection, which may span several types. Callbacks for the cards
 * keep their identity between renders and read changing values through refs. A reveal or an import
 * can change search, category and bin to bring an item into view.
 */
import { type DragEvent, type MouseEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { searchable } from '@/common/basics'
import { listedMedia, type MediaItem, mediaUsageCounts, ROOT_BIN_ID } from '@/common/project'
import { featuresWith, type MediaPanelTabProps } from '@/ui/editor/features'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { matchesShortcut } from '@/ui/settings'
import {
  Button,
  ChipTabs,
  cx,
  EmptyState,
  IconButton,
  onceLeft,
  SearchField,
  useOneStop,
  whileHeld,
} from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { BinsBar } from './bins/BinsBar'
import { mediaOfBin } from './bins/smartBins'
import { AudioMediaCard } from './cards/AudioCard'
import { addMediaToTimeline, deleteMedia, openInSource } from './cards/actions'
import { dragTogether } from './cards/drag'
import { MediaCard } from './cards/MediaCard'
import { MediaListView } from './cards/MediaListView'
import { DESELECT_KEY, type MediaSelection, NO_SELECTION, selectMediaItems } from './cards/selection'
import { useImportProgress } from './import/ImportStatus'
import { importMediaFiles, openBinId } from './import/importFiles'
import { InterpretFootageDialog } from './menus/InterpretFootageDialog'
import { MediaSelectionMenu } from './menus/MediaSelectionMenu'
import { useReveal } from './reveal'
import { useInfiniteScrollSentinel } from './scrollSentinel'

const MEDIA_PAGE_SIZE = 60
/**
 * Each extension a feature can import gets a dot in front; join() without an argument puts in the
 * commas that the accept attribute needs.
 */
const acceptedFiles = () => {
  const others = featuresWith('importFile').flatMap(({ importFile }) => importFile.extensions)
  return ['image/*', 'video/*', 'audio/*', ...others.map((extension) => `.${extension}`)].join()
}

/** By the types of media. */
const CATEGORIES = [
  { key: 'video', label: 'Video' },
  { key: 'image', label: 'Bilder' },
  { key: 'audio', label: 'Audio' },
]

const GRIDS = {
  cards: 'grid grid-cols-4 gap-2 @max-sm:grid-cols-2 @max-md:grid-cols-3',
  sounds: 'grid grid-cols-2 gap-2 @max-md:grid-cols-1',
}

/** Of all kinds. */
function useFoundMedia(search: string): readonly MediaItem[] {
  const media = useEditorSelector((state) => listedMedia(state.media))
  const bins = useEditorSelector((state) => state.mediaBins)
  const smartBins = useEditorSelector((state) => state.smartBins)
  const activeBinId = useEditorSelector((state) => state.activeBinId)
  return useMemo(() => {
    // Names and search text go through the same searchable(), so both are compared in one form.
    // Blank text matches everything in the bin.
    const wanted = searchable(search.trim())
    return mediaOfBin(media, bins, smartBins, activeBinId).filter(
      (item) => !wanted || searchable(item.name).includes(wanted),
    )
  }, [media, bins, smartBins, activeBinId, search])
}

/**
 * Drags that carry no files are left to other handlers, without preventDefault or the drop frame.
 */
const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')

export function MediaTab({ search, onSearch }: MediaPanelTabProps) {
  const editor = useEditor()
  const [category, setCategory] = useState('video')
  const [view, setView] = useKept<'grid' | 'list'>('media view', 'grid')
  // How much of the filtered list is rendered; it grows by 60 when the end of the list is reached.
  const [shownCount, setShownCount] = useState(MEDIA_PAGE_SIZE)
  const [selection, setSelection] = useState<MediaSelection>(NO_SELECTION)
  const [menu, setMenu] = useState<{ x: number; y: number; ids: readonly string[] } | null>(null)
  const [interpreted, setInterpreted] = useState<MediaItem | null>(null)
  const importing = useImportProgress()
  const [over, setOver] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)

  const found = useFoundMedia(search)
  const filtered = useMemo(() => found.filter(({ type }) => type === category), [found, category])
  const usageCounts = useEditorSelector(mediaUsageCounts)
  const activeBinId = useEditorSelector((state) => state.activeBinId)
  const shown = filtered.slice(0, shownCount)
  // Kept current on each render, so that select, which is made only once, still works on the list
  // as it is now.
  const list = useRef(filtered)
  list.current = filtered

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list starts with its first page
  useEffect(() => setShownCount(MEDIA_PAGE_SIZE), [category, search, activeBinId])
  useReveal(
    useCallback(
      (item) => {
        // The state is read when the reveal happens, not when the callback was made, so the check
        // below uses the current bin.
        const { media, mediaBins, smartBins, activeBinId } = editor.getState()
        // Another category or a leftover search text would filter the item out.
        setCategory(item.type)
        onSearch('')
        // The active bin is left only if it lacks the item; the root bin then takes its place.
        if (!mediaOfBin(media, mediaBins, smartBins, activeBinId).includes(item))
          editor.dispatch({ type: 'SET_ACTIVE_BIN', payload: ROOT_BIN_ID })
      },
      [editor, onSearch],
    ),
  )
  const revealedId = useEditorSelector((state) => state.highlightedMediaId)
  // This must stay after the effect that resets the page. When a reveal also changes the category,
  // both run in order: the count goes to 60 and then, for an item at index 130, up to 131. An item
  // that is not in the list gives -1, so the count stays.
  useEffect(() => {
    const place = filtered.findIndex(({ id }) => id === revealedId)
    setShownCount((count) => Math.max(count, place + 1))
  }, [revealedId, filtered])

  const showMore = useCallback(() => setShownCount((count) => count + MEDIA_PAGE_SIZE), [])
  const sentinel = useInfiniteScrollSentinel({
    onLoadMore: showMore,
    hasMore: shown.length < filtered.length,
  })

  // Takes the selection from the setter and the list from the ref, so it needs no dependencies and
  // the cards get the same function on each render.
  const select = useCallback(
    (item: MediaItem, event: MouseEvent) =>
      setSelection((current) => selectMediaItems(current, list.current, item, event)),
    [],
  )
  const activate = useCallback(
    ({ id }: MediaItem, { shiftKey }: { shiftKey: boolean }) =>
      shiftKey ? addMediaToTimeline(editor, id) : openInSource(editor, id),
    [editor],
  )
  const selected = useRef(selection.ids)
  selected.current = selection.ids
  // On one of several selected items the menu opens for all of them; on another item it is for
  // that one alone, and the selection stays as it was.
  const openMenu = useCallback((item: MediaItem, event: MouseEvent) => {
    event.preventDefault()
    const isMany = selected.current.length > 1 && selected.current.includes(item.id)
    setMenu({ x: event.clientX, y: event.clientY, ids: isMany ? selected.current : [item.id] })
  }, [])

  // What the user is looking at, as one string, so that importFiles can compare before and after
  // its wait with a plain !==.
  const look = useRef('')
  look.current = JSON.stringify([search, category, activeBinId])

  const importFiles = async (files: FileList | null) => {
    // A null or empty file list ends here.
    if (!files?.length) return
    const before = look.current
    // The target bin is fixed before the wait, so a change of bin during the import does not
    // redirect the files.
    const binId = openBinId(editor.getState())
    const items = await importMediaFiles(files, editor, { binId })
    // Whoever has looked for something else meanwhile goes on with that; others see what they brought in.
    if (items.length === 0 || look.current !== before) return
    onSearch('')
    editor.dispatch({ type: 'SET_ACTIVE_BIN', payload: binId ?? ROOT_BIN_ID })
    // The category stays if at least one new item belongs to it. Otherwise the first item decides:
    // with Video open, an import that yields two sounds and then a photo opens Audio.
    if (!items.some(({ type }) => type === category)) setCategory(items[0]!.type)
  }

  const cardProps = (item: MediaItem) => ({
    item,
    selected: selection.ids.includes(item.id),
    usage: usageCounts.get(item.id) ?? 0,
    onSelect: select,
    onActivate: activate,
    onContextMenu: openMenu,
  })
  // Films and photos stand in tabs of their own, and can be chosen together; in another folder nobody sees them.
  const chosen = found.flatMap(({ id }) => (selection.ids.includes(id) ? id : []))
  // Ids are looked up again on each render, so items that have left the bin or the search drop out
  // of an open menu.
  const menuItems = menu ? menu.ids.flatMap((id) => found.find((item) => item.id === id) ?? []) : []

  // Deletes only selected items that the present bin and search contain. The selection is cleared
  // only when deleteMedia resolves to a truthy value.
  const removeChosen = async () => {
    if (await deleteMedia(editor, chosen)) setSelection(NO_SELECTION)
  }

  const bar = useOneStop()
  return (
    <section
      aria-label="Medien des Projekts"
      className="relative flex h-full min-h-0 flex-col"
      {...whileHeld((event: DragEvent<HTMLElement>) => {
        if (!holdsFiles(event)) return
        // Without preventDefault during the drag, the browser would not allow a drop here.
        event.preventDefault()
        setOver(true)
      })}
      {...onceLeft(() => setOver(false))}
      onDrop={(event) => {
        setOver(false)
        if (!holdsFiles(event)) return
        // Keeps the browser from opening the dropped file itself.
        event.preventDefault()
        void importFiles(event.dataTransfer.files)
      }}
    >
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        accept={acceptedFiles()}
        onChange={(event) => {
          void importFiles(event.target.files)
          // A file input reports no change when the same file is picked twice in a row, so it is
          // emptied. importFiles has by then passed the list to importMediaFiles.
          event.target.value = ''
        }}
      />
      <div ref={bar} className="@container flex shrink-0 flex-col gap-2 p-2">
        <SearchField value={search} onChange={onSearch} placeholder="Medien durchsuchen..." wrapper={false} />
        <div className="flex items-center gap-1">
          <ChipTabs
            tabs={CATEGORIES}
            activeKey={category}
            onChange={setCategory}
            ariaLabel="Art der Medien"
            className="flex-1 @max-[15.25rem]:[&>button]:px-2"
          />
          <IconButton
            icon={view === 'list' ? 'grid_view' : 'view_list'}
            size="xs"
            title={view === 'list' ? 'Rasteransicht' : 'Listenansicht'}
            onClick={() => setView(view === 'list' ? 'grid' : 'list')}
          />
          <IconButton
            icon="import"
            size="xs"
            title="Medien importieren"
            onClick={() => chooser.current?.click()}
          />
        </div>
        <BinsBar />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the cards inside are what is dragged */}
      <div
        className="@container min-h-0 flex-1 overflow-y-auto border-line border-t p-2"
        onKeyDown={(event) => {
          // Keys pressed outside a card that owns its keys do nothing here, so Delete in some
          // other control removes no media.
          if (!(event.target as HTMLElement).closest('[data-media-id][data-owns-keys]')) return
          if (event.key === 'Delete' || event.key === 'Backspace') void removeChosen()
          else if (matchesShortcut(event, DESELECT_KEY)) setSelection(NO_SELECTION)
        }}
        onDragStart={(event) => dragTogether(event, chosen)}
      >
        {shown.length === 0 && !importing && (
          <EmptyState
            icon="folder_open"
            message={
              search ? 'Nichts gefunden' : found.length > 0 ? 'Keine Medien dieser Art' : 'Noch keine Medien'
            }
          >
            {!search && (
              <Button variant="secondary" className="mt-3" onClick={() => chooser.current?.click()}>
                Medien importieren
              </Button>
            )}
            {CATEGORIES.filter(({ key }) => found.some(({ type }) => type === key)).map(({ key, label }) => (
              <Button key={key} variant="secondary" className="mt-3" onClick={() => setCategory(key)}>
                {search ? 'Treffer' : 'Medien'} unter „{label}“
              </Button>
            ))}
          </EmptyState>
        )}
        {shown.length > 0 && view === 'list' && <MediaListView cards={shown.map(cardProps)} />}
        {shown.length > 0 && view === 'grid' && (
          <div className={category === 'audio' ? GRIDS.sounds : GRIDS.cards}>
            {shown.map((item) =>
              category === 'audio' ? (
                <AudioMediaCard key={item.id} {...cardProps(item)} />
              ) : (
                <MediaCard key={item.id} {...cardProps(item)} />
              ),
            )}
          </div>
        )}
        {shown.length < filtered.length && <div ref={sentinel} className="h-8" />}
      </div>
      <div
        className={cx(
          'pointer-events-none absolute inset-1 rounded-lg border-2 border-accent border-dashed bg-accent/10 transition-opacity',
          over ? 'opacity-100' : 'opacity-0',
        )}
      />
      {menu && (
        <MediaSelectionMenu
          at={menu}
          items={menuItems}
          onClose={() => setMenu(null)}
          onClearSelection={() => setSelection(NO_SELECTION)}
          onInterpret={setInterpreted}
        />
      )}
      {interpreted && <InterpretFootageDialog item={interpreted} onClose={() => setInterpreted(null)} />}
    </section>
  )
}
