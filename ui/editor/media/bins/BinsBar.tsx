/*
 * Lists the root bin, the user's bins and the smart bins as a row of tabs, with buttons to create
 * either kind. Choosing, filling, renaming and deleting go to the editor state, from which the row
 * is drawn again; smart bins are created and edited in a dialog opened through the editor. Two
 * local values steer fresh tabs: isShown tells later tabs from the first ones, and unnamedId marks
 * the bin that should ask for its name.
 */
import { useEffect, useRef, useState } from 'react'
import { nextNumbered } from '@/common/names'
import { listedMedia, ROOT_BIN_ID } from '@/common/project'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { IconButton, ScrollRow } from '@/ui/shell/kit'
import { BinTab } from './BinTab'
import type { SmartBinRecord } from './smartBins'

export function BinsBar() {
  const { apply, dispatch, getState, setEditingSmartBin, setShowSmartBinDialog } = useEditor()
  const count = useEditorSelector((state) => listedMedia(state.media).length)
  const mediaBins = useEditorSelector((state) => state.mediaBins)
  const smartBins = useEditorSelector((state) => state.smartBins) as SmartBinRecord[]
  const chosenId = useEditorSelector((state) => state.activeBinId)
  const bins = mediaBins.filter(({ id }) => id !== ROOT_BIN_ID)
  // If the chosen bin no longer exists, the root tab is shown as active; the stored id is not
  // changed.
  const activeId = [...bins, ...smartBins].find(({ id }) => id === chosenId)?.id ?? ROOT_BIN_ID
  const [unnamedId, setUnnamedId] = useState<string>()
  // False during the first render, so bins already there do not scroll into view; true for tabs
  // mounted later.
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
  }, [])
  // Asked for once, and not again when redo brings the bin back.
  useEffect(() => {
    // React runs the effects of children first, so the tab has seen the request before it is
    // cleared here.
    if (unnamedId) setUnnamedId(undefined)
  }, [unnamedId])

  const select = (id: string) => dispatch({ type: 'SET_ACTIVE_BIN', payload: id })
  const create = () => {
    dispatch({ type: 'CREATE_BIN', payload: { name: nextNumbered('Bin', bins) } })
    // Relies on dispatch updating the state at once and on the new bin being the last in the list.
    setUnnamedId(getState().mediaBins.at(-1)?.id)
  }
  const editSmartBin = (bin: SmartBinRecord | null) => {
    // null stands for a new smart bin. The bin is set before the dialog shows, because
    // SmartBinDialog copies it into its fields only when mounted.
    setEditingSmartBin(bin)
    setShowSmartBinDialog(true)
  }

  return (
    <div className="flex items-center gap-1">
      <ScrollRow className="gap-1">
        <BinTab
          id={ROOT_BIN_ID}
          label="Alle Medien"
          icon="perm_media"
          active={activeId === ROOT_BIN_ID}
          count={count}
          onSelect={select}
        />
        {bins.map(({ id, name, mediaIds }) => (
          <BinTab
            key={id}
            id={id}
            label={name}
            icon="folder"
            active={id === activeId}
            count={mediaIds.length}
            isNew={isShown.current}
            asksForName={id === unnamedId}
            onSelect={select}
            onDropMedia={(dropped) =>
              apply(
                dropped.map((mediaId) => ({ type: 'MOVE_MEDIA_TO_BIN', payload: { mediaId, binId: id } })),
              )
            }
            onRename={(next) => dispatch({ type: 'RENAME_BIN', payload: { binId: id, name: next } })}
            onDelete={() => dispatch({ type: 'DELETE_BIN', payload: { binId: id } })}
          />
        ))}
        {smartBins.map((bin) => (
          <BinTab
            key={bin.id}
            id={bin.id}
            label={bin.name}
            icon="filter_alt"
            active={bin.id === activeId}
            smart
            color={bin.color}
            isNew={isShown.current}
            onSelect={select}
            onEdit={() => editSmartBin(bin)}
            onDelete={() => dispatch({ type: 'DELETE_SMART_BIN', payload: bin.id })}
          />
        ))}
      </ScrollRow>
      <IconButton icon="create_new_folder" size="xs" title="Neuer Bin" onClick={create} />
      <IconButton icon="filter_alt" size="xs" title="Neuer Smart-Bin…" onClick={() => editSmartBin(null)} />
    </div>
  )
}
