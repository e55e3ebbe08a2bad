/*
 * Lets the user put the film into a project folder, or make a new folder on the spot. The folder
 * list comes from useProjectFolders, while the choice itself lives in the brief as a small copy of
 * the folder's record. Because that copy can grow stale, an effect compares it with the loaded
 * list and corrects the brief through onChange. Naming a new folder swaps the dropdown for a form,
 * and the brief changes once the folder exists.
 */
import { useEffect, useState } from 'react'
import { counted } from '@/common/basics'
import type { ListedProjectFolder, ProjectFolderRecord } from '@/common/project'
import { inWords } from '@/common/reasons'
import type { AutoBrief } from '@/making/auto'
import { InlineNameForm, useProjectFolders } from '@/ui/projects'
import { Dropdown, LabeledRow } from '@/ui/shell/kit'
import { CHOICE_CLASS, type RowProps } from './rows'

const NONE = ''
const NEW = '+'
const HINT =
  'Ein Ordner hält alle Folgen einer Serie (oder Videos im selben Stil) zusammen. Mit Ordner liest das Video vorher dessen Projekt-Details — Figuren, Welt, Zeit, Sprache, Kamera, was bisher geschah — und schreibt sie danach fort.'

/**
 * Copies just the four fields that the brief keeps, so counts and other data of a listed folder
 * stay out of it. A record without a kind counts as a series.
 */
const chosen = ({ id, name, path, kind = 'series' }: ProjectFolderRecord): Partial<AutoBrief> => ({
  projectFolder: { id, name, path, kind },
})

/** A folder that was moved is followed, one that is gone is forgotten. */
function useCurrentFolder({ brief, onChange }: RowProps, folders: ListedProjectFolder[], loaded: boolean) {
  const { id, path } = brief.projectFolder ?? {}
  useEffect(() => {
    // Before the list has loaded, any folder would look as if it were gone, and the user's choice
    // would be wiped.
    if (!loaded || path === undefined) return
    // The id goes first, because it still matches after a move: with id a at /x in the brief and a
    // at /y in the list, the brief gets /y. The path is the second try, for a folder that is
    // listed under another id.
    const now = folders.find((one) => one.id === id) ?? folders.find((one) => one.path === path)
    // Reporting a change only when the paths differ ends the loop: after the correction they are
    // equal and the effect does nothing more.
    if (now?.path !== path) onChange(now ? chosen(now) : { projectFolder: null })
  }, [id, path, folders, loaded, onChange])
}

/** The series or style that the film belongs to. */
export function FolderRow(props: RowProps) {
  const { brief, onChange, disabled } = props
  const { available, folders, loaded, error, create } = useProjectFolders()
  const [isNaming, setNaming] = useState(false)
  useCurrentFolder(props, folders, loaded)
  if (!available) return null
  // Looked up by path, since the effect above leaves an old id in the brief as long as the path
  // still fits; by id such a folder would show as not chosen.
  const current = folders.find(({ path }) => path === brief.projectFolder?.path)
  return (
    <div>
      <LabeledRow label="Projektordner">
        {isNaming ? (
          <InlineNameForm
            placeholder="Name der Serie"
            onCancel={() => setNaming(false)}
            onSubmit={async (name) => {
              const answer = await create(name, { kind: 'series' })
              // After a failure the form stays open and the brief keeps its earlier folder.
              if (!answer.success) return
              onChange(chosen(answer.folder))
              setNaming(false)
            }}
          />
        ) : (
          <Dropdown
            aria-label="Projektordner"
            title={HINT}
            width="w-64"
            className={CHOICE_CLASS}
            disabled={disabled}
            value={current?.id ?? NONE}
            options={[
              { value: NONE, label: 'Keiner' },
              ...folders.map((folder) => ({
                value: folder.id,
                label: folder.name,
                hint: folder.kind === 'style' ? 'Stil' : 'Serie',
                title: `${counted(folder.projectCount, 'Projekt', 'Projekte')}${folder.hasDetails ? ' · mit Projekt-Details' : ''}`,
              })),
              { value: NEW, label: '+ Neuer Ordner…' },
            ]}
            onChange={({ value }) => {
              const folder = folders.find(({ id }) => id === value)
              // This entry is no folder. It opens the form and leaves the brief alone, so
              // cancelling brings back the earlier choice.
              if (value === NEW) setNaming(true)
              else onChange(folder ? chosen(folder) : { projectFolder: null })
            }}
          />
        )}
      </LabeledRow>
      {error && <p className="text-error text-xs">{`Projektordner: ${inWords(error)}`}</p>}
    </div>
  )
}
