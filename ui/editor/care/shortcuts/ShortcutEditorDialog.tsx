import { useState } from 'react'
import type { DialogProps } from '@/ui/editor/features'
import {
  commandLabel,
  editorSettings,
  type ShortcutCategories,
  type ShortcutValue,
  shortcutLabel,
} from '@/ui/settings'
import { giveKeys, type KeyConflict, ResetShortcuts } from '@/ui/settings/dialog'
import {
  Button,
  choicesOf,
  cx,
  DialogFooter,
  EmptyState,
  Icon,
  Modal,
  PlainButton,
  SearchField,
  SegmentedControl,
  SmallButton,
} from '@/ui/shell/kit'
import { exportShortcuts, importShortcutFile } from './file'
import { KeyboardView } from './KeyboardView'
import { CATEGORY_LOOKS } from './keyboard'
import { ShortcutRow } from './ShortcutRow'

const VIEWS = choicesOf({ list: 'Liste', keyboard: 'Tastatur' })

export function ShortcutEditorDialog({ onClose }: DialogProps) {
  const read = () => ({
    categories: editorSettings.getShortcutsByCategory(),
    all: editorSettings.getAllShortcuts(),
  })
  const [{ categories, all }, setShortcuts] = useState(read)
  const [category, setCategory] = useState<keyof ShortcutCategories>('file')
  const [view, setView] = useState('list')
  const [query, setQuery] = useState('')
  const [recording, setRecording] = useState<string | null>(null)
  const [conflict, setConflict] = useState<KeyConflict | null>(null)
  const refresh = () => {
    setShortcuts(read())
    setRecording(null)
    setConflict(null)
  }
  const confirm = (id: string, shortcut: ShortcutValue) => {
    const wanted = giveKeys(id, shortcut)
    if (wanted) setConflict(wanted)
    else if (wanted === null) refresh()
  }
  const resolve = ({ id, shortcut, other }: KeyConflict, left: ShortcutValue) => {
    editorSettings.setShortcut(other, left)
    editorSettings.setShortcut(id, shortcut)
    refresh()
  }
  const words = query.trim().toLowerCase()
  // Who searches doesn't know in which group it is.
  const groups = words ? Object.values(categories) : [categories[category]]
  const shown = groups
    .flatMap(({ actions }) => actions)
    .filter(({ id, shortcut }) =>
      [commandLabel(id), shortcutLabel(shortcut)].some((text) => text.toLowerCase().includes(words)),
    )

  return (
    <Modal
      title="Tastenkürzel"
      subtitle="Tastenkürzel anpassen und verwalten"
      icon="keyboard"
      // The drawn keyboard fits as a whole.
      width={760}
      backdropCloses={false}
      onClose={onClose}
      headerActions={
        <>
          <ResetShortcuts onReset={refresh} />
          <SegmentedControl ariaLabel="Ansicht" options={VIEWS} value={view} onChange={setView} />
        </>
      }
      footer={
        <DialogFooter justify="between" className="items-center text-[11px] text-muted">
          Klicke auf ein Kürzel zum Bearbeiten
          <SmallButton variant="ghost" title="Tastenkürzel als JSON exportieren" onClick={exportShortcuts}>
            Exportieren
          </SmallButton>
          <SmallButton
            variant="ghost"
            title="Tastenkürzel aus JSON importieren"
            onClick={() => importShortcutFile(refresh)}
          >
            Importieren
          </SmallButton>
          <span className="ml-auto">Esc zum Abbrechen der Aufnahme</span>
        </DialogFooter>
      }
    >
      <div data-blocks-shortcuts="">
        {view === 'keyboard' ? (
          <KeyboardView
            shortcuts={all}
            onPick={(id) => {
              const group = id.split('.')[0] as keyof ShortcutCategories
              if (group in categories) setCategory(group)
              setQuery('')
              setView('list')
            }}
          />
        ) : (
          <div className="flex h-[min(40rem,calc(100vh-15rem))] gap-4">
            <ul className="w-44 shrink-0">
              {Object.entries(categories).map(([id, { name, actions }]) => (
                <li key={id}>
                  <PlainButton
                    aria-pressed={id === category}
                    onClick={() => setCategory(id as keyof ShortcutCategories)}
                    className={cx(
                      'flex h-8 w-full items-center gap-2 rounded px-2 text-[13px]',
                      id === category ? 'bg-accent/15' : 'hover:bg-text/5',
                    )}
                  >
                    <Icon name={CATEGORY_LOOKS[id]?.icon ?? 'folder'} size={16} />
                    {name}
                    <span className="ml-auto text-[11px] text-muted">{actions.length}</span>
                  </PlainButton>
                </li>
              ))}
            </ul>
            <div className="flex min-w-0 flex-1 flex-col gap-2">
              <SearchField
                value={query}
                onChange={setQuery}
                placeholder="Tastenkürzel suchen..."
                wrapper={false}
              />
              {shown.length === 0 ? (
                <EmptyState icon="keyboard" message="Keine Tastenkürzel gefunden" />
              ) : (
                // Each category begins at its top.
                <ul
                  key={category}
                  aria-label={words ? 'Gefunden' : categories[category].name}
                  className="min-h-0 flex-1 overflow-y-auto pr-1"
                >
                  {shown.map((action) => (
                    <ShortcutRow
                      key={action.id}
                      {...action}
                      label={commandLabel(action.id)}
                      isRecording={recording === action.id}
                      onRecord={(isOn) => setRecording(isOn ? action.id : null)}
                      onConfirm={(shortcut) => confirm(action.id, shortcut)}
                    />
                  ))}
                </ul>
              )}
            </div>
          </div>
        )}
      </div>
      {conflict && (
        <Modal
          title="Konflikt erkannt"
          icon="alertTriangle"
          iconClassName="text-warning"
          backdropCloses={false}
          onClose={refresh}
          footer={
            <DialogFooter>
              <Button variant="ghost" onClick={refresh}>
                Abbrechen
              </Button>
              <Button variant="secondary" onClick={() => resolve(conflict, all[conflict.id] ?? null)}>
                Tauschen
              </Button>
              <Button onClick={() => resolve(conflict, null)}>Ersetzen</Button>
            </DialogFooter>
          }
        >
          <p className="text-[13px]">Diese Tastenkombination ist bereits vergeben</p>
          <p className="mt-2 text-[13px]">
            {shortcutLabel(conflict.shortcut)} · Zugewiesen an: {commandLabel(conflict.other)}
          </p>
        </Modal>
      )}
    </Modal>
  )
}
