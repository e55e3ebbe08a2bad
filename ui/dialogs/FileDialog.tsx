/*
 * Lets the user pick files or folders to open, or a name to save under, and reports through
 * `answer`: an array of paths for opening, one path for saving, null for cancelling. `useFolder`
 * holds the folder on show, and the visible entries are derived from it by filter, search and
 * sort. Submitting the form runs `confirm`, which sends whole paths and save names through
 * `followPath`, and that opens the folder before anything is answered. In save mode an existing
 * file stops at `replaces` until the user agrees.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { pasted } from '@/common/basics'
import type { DialogContent, FolderEntry } from '@/common/dialogs'
import {
  Button,
  cx,
  EmptyState,
  Icon,
  inputClass,
  listen,
  PlainButton,
  SearchField,
  SelectField,
  Spinner,
} from '@/ui/shell/kit'
import { answer } from './client'
import { DialogCard } from './DialogCard'
import {
  fitsFilter,
  isWholePath,
  joinPath,
  type SortKey,
  stemLength,
  visibleEntries,
  withExtension,
} from './entries'
import { FileList } from './FileList'
import { PathBar } from './PathBar'
import { useFolder } from './useFolder'

type Props = Exclude<DialogContent, { kind: 'message' }>

/**
 * One shared set, so clearing a selection that is already clear keeps the same reference and
 * changes no state.
 */
const NOTHING: ReadonlySet<string> = new Set()

const EMPTY_TEXTS = { search: 'Nichts gefunden', files: 'Keine passenden Dateien in diesem Ordner' }

function titleOf(props: Props, foldersOnly: boolean): string {
  if (props.options.title) return props.options.title
  if (props.kind === 'save') return 'Speichern unter'
  return foldersOnly ? 'Ordner wählen' : 'Datei öffnen'
}

export function FileDialog(props: Props) {
  const { kind, options, places, start } = props
  // Saving has no properties, which leaves `foldersOnly` and `multiple` false there.
  const properties = kind === 'open' ? (props.options.properties ?? []) : []
  // With both `openDirectory` and `openFile` set, this works as a file dialog, in which a single
  // chosen folder is entered, not answered.
  const foldersOnly = properties.includes('openDirectory') && !properties.includes('openFile')
  const multiple = properties.includes('multiSelections')
  const filters = options.filters ?? []

  const [showHidden, setShowHidden] = useState(properties.includes('showHiddenFiles'))
  const folder = useFolder(start, showHidden)
  const [filterIndex, setFilterIndex] = useState(0)
  const [search, setSearch] = useState('')
  // Sorting by the current key flips the direction: `name` once more gives descending, then
  // ascending again. Another key starts ascending.
  const [sort, setSort] = useState<{ sortBy: SortKey; descending: boolean }>({
    sortBy: 'name',
    descending: false,
  })
  const [selected, setSelected] = useState(NOTHING)
  const [name, setName] = useState(kind === 'save' ? props.name : '')
  // The file name waiting for consent to be replaced; null hides the question. Focus in the name
  // field or a new selection withdraws it.
  const [replaces, setReplaces] = useState<string | null>(null)
  const form = useRef<HTMLFormElement>(null)
  const nameField = useRef<HTMLInputElement>(null)
  const filter = filters[filterIndex]

  const typed = kind === 'save' ? name : search
  // A whole path in the search field is a destination, so it doesn't narrow the list while being
  // typed.
  const wanted = isWholePath(search) ? '' : search

  const entries = useMemo(
    () => visibleEntries(folder.entries, { filter, search: wanted, foldersOnly, ...sort }),
    [folder.entries, filter, wanted, foldersOnly, sort],
  )
  // Selects the stem of the name, so that typing replaces it and leaves the extension. It also
  // serves „Nicht ersetzen“, where the focus it sets clears `replaces`. When opening, there is no
  // name field and nothing happens.
  const askForName = useCallback(() => {
    const field = nameField.current
    field?.focus()
    field?.setSelectionRange(0, stemLength(field.value, options.filters?.[0]))
  }, [options])
  useEffect(askForName, [askForName])

  useEffect(() => {
    // The field has the focus before the character arrives.
    const toPathField = ({ key, target }: KeyboardEvent) => {
      if (key === '/' && !(target instanceof HTMLInputElement)) form.current?.querySelector('input')?.focus()
    }
    return listen(window, { keydown: toPathField })
  }, [])

  useEffect(() => {
    if (!multiple) return
    const onKey = (event: KeyboardEvent) => {
      // In a field with text, Ctrl+A keeps its usual meaning; in an empty one it selects the
      // listed files, without folders.
      const isTextThere = event.target instanceof HTMLInputElement && event.target.value !== ''
      if (event.key !== 'a' || !(event.ctrlKey || event.metaKey) || isTextThere) return
      event.preventDefault()
      setSelected(new Set(entries.filter(({ isFolder }) => !isFolder).map((entry) => entry.name)))
    }
    return listen(window, { keydown: onKey })
  }, [entries, multiple])

  // Selection and search are cleared before the wait, since they belong to the folder being left.
  // A path that names a file comes back with `place.file`, which is then selected. The result can
  // be empty, so callers test it before use.
  const openFolder = async (path: string) => {
    // The keys go on in the folder, not on the button that led there.
    const { activeElement } = document
    if (activeElement instanceof HTMLButtonElement) activeElement.blur()
    nameField.current?.focus()
    setSelected(NOTHING)
    setSearch('')
    const place = await folder.open(path)
    if (place?.file) setSelected(new Set([place.file]))
    // A path that has led to a folder is no file's name.
    if (place && kind === 'save') setName((typed) => place.file ?? (/[\\/]/.test(typed) ? props.name : typed))
    return place
  }
  // If `folderFile` names a file and the opened folder holds it, that file is the answer at once.
  // The places and the path bar use `openFolder` instead, so they can pass through such a folder
  // without ending the dialog.
  const enterFolder = async (path: string) => {
    const place = await openFolder(path)
    const inside = kind === 'open' && props.options.folderFile
    if (place && inside && place.entries.some((entry) => entry.name === inside))
      answer([joinPath(place.path, inside)])
    return place
  }
  // Taken from the visible entries, so a selected name that filter or search hides doesn't count.
  const chosen = entries.filter((entry) => selected.has(entry.name))
  const onlyFolder = chosen.length === 1 && chosen[0]!.isFolder ? chosen[0]! : null

  // `followPath` hands over the `place` it has just read, because `folder` in this closure still
  // belongs to the render before the wait. A folder of the same name is opened, and an existing
  // file needs `isSure`.
  const save = (wanted: string, isSure: boolean, place: Pick<typeof folder, 'path' | 'entries'> = folder) => {
    const fileName = withExtension(wanted, filter)
    const there = place.entries.find((entry) => entry.name === fileName)
    if (there?.isFolder) void openFolder(joinPath(place.path, fileName))
    else if (there && !isSure) setReplaces(fileName)
    else answer(joinPath(place.path, fileName))
  }
  // Without `place.file` the path led to a folder and nothing is left to do here. For opening, the
  // file has to exist and fit the filter; otherwise its folder stays on show without an answer.
  const followPath = async (path: string) => {
    const place = await enterFolder(path)
    if (!place?.file || foldersOnly) return
    if (kind === 'save') return save(place.file, false, place)
    const isThere = place.entries.some((entry) => entry.name === place.file)
    if (isThere && fitsFilter(place.file, filter)) answer([joinPath(place.path, place.file)])
  }

  const confirm = async () => {
    if (isWholePath(typed)) return followPath(pasted(typed))
    if (kind === 'save') {
      // The folder is read anew: what lies there may have come since, and a path can lead to another one.
      const target = /[\\/]/.test(name) ? name.trim() : withExtension(name, filter)
      return followPath(joinPath(folder.path, target))
    }
    if (onlyFolder && !foldersOnly) return enterFolder(joinPath(folder.path, onlyFolder.name))
    // Two files and a folder give two paths when opening files. When choosing folders with none
    // marked, the folder on show is the answer.
    const fitting = chosen.filter(({ isFolder }) => isFolder === foldersOnly)
    if (fitting.length > 0) answer(fitting.map((entry) => joinPath(folder.path, entry.name)))
    else if (foldersOnly) answer([folder.path])
  }

  // An opened file is answered alone unless several entries are chosen, which then go together. In
  // save mode its name passes through `save`, so the question about replacing still comes.
  const onOpen = (entry: FolderEntry) => {
    if (entry.isFolder) void enterFolder(joinPath(folder.path, entry.name))
    else if (kind === 'save') save(entry.name, false)
    else answer((chosen.length > 1 ? chosen : [entry]).map(({ name }) => joinPath(folder.path, name)))
  }

  const onSelect = (names: ReadonlySet<string>) => {
    setSelected(names)
    setReplaces(null)
    const entry = names.size === 1 && folder.entries.find((candidate) => names.has(candidate.name))
    // A single file lends its name to the field; a folder leaves the typed name alone.
    if (kind === 'save' && entry && !entry.isFolder) setName(entry.name)
  }

  // Choosing folders needs no selection, because `confirm` can answer the folder on show.
  const canConfirm =
    kind === 'save' ? name.trim() !== '' : foldersOnly || chosen.length > 0 || isWholePath(search)
  const confirmLabel =
    options.buttonLabel ?? (kind === 'save' ? 'Speichern' : foldersOnly ? 'Auswählen' : 'Öffnen')

  return (
    <DialogCard
      title={titleOf(props, foldersOnly)}
      className="h-[640px] w-[960px] max-w-full"
      onCancel={() => answer(null)}
    >
      <div className="flex min-h-0 flex-1">
        <nav aria-label="Orte" className="w-48 shrink-0 overflow-y-auto border-line border-r p-2">
          {places.map((place) => (
            <PlainButton
              key={place.path}
              title={place.path}
              onClick={() => openFolder(place.path)}
              className={cx(
                'flex h-8 w-full items-center gap-2 rounded-md px-2 text-left text-[12px]',
                place.path === folder.path ? 'bg-accent/15 text-accent' : 'text-text hover:bg-text/8',
              )}
            >
              <Icon name={place.icon} size={16} />
              <span className="truncate">{place.name}</span>
            </PlainButton>
          ))}
        </nav>
        <div className="flex min-w-0 flex-1 flex-col">
          <PathBar
            path={folder.path}
            parent={folder.parent}
            canCreate={kind === 'save' || foldersOnly}
            onOpen={openFolder}
          />
          {folder.error ? (
            <EmptyState icon="folder_off" message={`Der Ordner kann nicht gelesen werden: ${folder.error}`} />
          ) : entries.length > 0 ? (
            <FileList
              entries={entries}
              selected={selected}
              multiple={multiple}
              {...sort}
              onSort={(sortBy) =>
                setSort((before) => ({ sortBy, descending: before.sortBy === sortBy && !before.descending }))
              }
              onSelect={onSelect}
              onOpen={onOpen}
            />
          ) : (
            <div className="flex flex-1 items-center justify-center">
              {folder.loading ? (
                <Spinner />
              ) : (
                <EmptyState icon="folder_open" message={search ? EMPTY_TEXTS.search : EMPTY_TEXTS.files} />
              )}
            </div>
          )}
        </div>
      </div>

      {replaces !== null && (
        <div
          role="alert"
          className="flex items-center gap-3 border-line border-t bg-surface-3 px-4 py-2.5 text-[13px]"
        >
          <Icon name="warning" className="text-warning" />
          <span className="min-w-0 flex-1 truncate">„{replaces}“ gibt es hier schon. Ersetzen?</span>
          <Button variant="secondary" autoFocus onClick={askForName}>
            Nicht ersetzen
          </Button>
          <Button variant="danger" onClick={() => save(replaces, true)}>
            Ersetzen
          </Button>
        </div>
      )}

      <form
        ref={form}
        className="flex items-center gap-2 border-line border-t px-4 py-3"
        onSubmit={(event) => {
          event.preventDefault()
          // A submit can come from Enter too, so the button's condition is checked here again.
          if (canConfirm) void confirm()
        }}
      >
        {kind === 'save' ? (
          <input
            ref={nameField}
            value={name}
            aria-label="Dateiname"
            placeholder="Dateiname"
            className={cx(inputClass({ size: 'xs', fullWidth: false }), 'min-w-0 flex-1')}
            onChange={(event) => setName(event.target.value)}
            onFocus={() => setReplaces(null)}
          />
        ) : (
          <SearchField
            value={search}
            placeholder="Suchen oder Pfad eingeben…"
            onChange={(text) => {
              // A pasted path leads there at once, a typed one with Enter.
              if (isWholePath(text) && text.length > search.length + 1) void openFolder(pasted(text))
              else setSearch(text)
            }}
            wrapper={false}
            className="min-w-0 flex-1"
          />
        )}
        <PlainButton
          role="switch"
          aria-checked={showHidden}
          label="Versteckte Dateien zeigen"
          onClick={() => setShowHidden((shown) => !shown)}
          className={cx(
            'flex size-8 items-center justify-center rounded-full hover:bg-text/8',
            showHidden ? 'text-accent' : 'text-muted',
          )}
        >
          <Icon name={showHidden ? 'visibility' : 'visibility_off'} />
        </PlainButton>
        {filters.length > 0 && (
          <SelectField
            value={filterIndex}
            options={filters.map((entry, index) => ({ value: index, label: entry.name }))}
            onChange={(event) => setFilterIndex(Number(event.target.value))}
            fullWidth={false}
            className="w-52"
            width="w-52"
            title="Dateityp"
          />
        )}
        <Button variant="secondary" onClick={() => answer(null)}>
          Abbrechen
        </Button>
        <Button type="submit" disabled={!canConfirm}>
          {confirmLabel}
        </Button>
      </form>
    </DialogCard>
  )
}
