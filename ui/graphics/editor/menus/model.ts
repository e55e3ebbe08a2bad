/*
 * Builds the menu bar as plain data from a fixed list of menus, the commands and the current
 * context. buildGraphicMenus starts from the fixed list, has commandMenuEntries turn a command
 * into entries, and puts them into the group that groupOf finds or creates. No command runs here:
 * an entry carries an action that names what to run and with which parameters.
 */
import type { GraphicCommand } from '@/common/graphics'
import type { GraphicMenuContext } from './context'
import { type BuiltEntry, COMMAND_MENU_PARAMS, type GraphicDialog, ownKey } from './params'

export type BuiltinId = 'undo' | 'redo' | 'save' | 'openEffectControls' | 'resetDock'

export interface GraphicMenuEntry extends Omit<BuiltEntry, 'params' | 'group' | 'dialog' | 'label'> {
  key: string
  label: string
  action:
    | { kind: 'builtin'; id: BuiltinId }
    | { kind: 'command'; id: string; params: object; dialog?: GraphicDialog }
}

interface GraphicMenuGroup {
  key: string
  label: string | null
  entries: GraphicMenuEntry[]
}

export interface GraphicMenuModel {
  label: string
  groups: GraphicMenuGroup[]
}

const builtin = (id: BuiltinId, label: string, command?: string): GraphicMenuEntry => ({
  key: id,
  label,
  // A getter, because the entries are created once when the module loads; a plain value would keep
  // the shortcut of that moment after the settings change.
  get shortcut() {
    return command && ownKey(command)
  },
  action: { kind: 'builtin', id },
})

/** The menus in their order, with what is in them besides commands. */
const GRAPHIC_MENUS: readonly [label: string, builtins: readonly GraphicMenuEntry[]][] = [
  ['Datei', [builtin('save', 'Speichern', 'file.save')]],
  ['Bearbeiten', [builtin('undo', 'Rückgängig', 'edit.undo'), builtin('redo', 'Wiederholen', 'edit.redo')]],
  ['Komposition', []],
  ['Ebene', []],
  ['Effekt', [builtin('openEffectControls', 'Effekteinstellungen')]],
  ['Animation', []],
  ['Ansicht', [builtin('resetDock', 'Panels zurücksetzen')]],
]

export const commandMenuEntries = (
  command: GraphicCommand,
  context: GraphicMenuContext,
): [BuiltEntry, GraphicMenuEntry][] =>
  (COMMAND_MENU_PARAMS[command.id]?.(context) ?? []).map((built, index) => {
    // The group is taken out so that it doesn't reach the entry; buildGraphicMenus reads it from
    // the built one, which is why both are returned as a pair.
    const { params, label, dialog, group: _, shortcut, ...rest } = built
    return [
      built,
      {
        ...rest,
        key: `${command.id}#${index}`,
        label: label ?? command.label,
        shortcut: shortcut ?? (index === 0 ? command.shortcut : undefined),
        action: { kind: 'command', id: command.id, params, ...(dialog && { dialog }) },
      },
    ]
  })

/** The group of a name; one without a name stands first. */
function groupOf({ label: menu, groups }: GraphicMenuModel, label: string | null): GraphicMenuGroup {
  const known = groups.find((group) => group.label === label)
  if (known) return known
  const group: GraphicMenuGroup = { key: `${menu}/${label ?? ''}`, label, entries: [] }
  if (label === null) groups.unshift(group)
  else groups.push(group)
  return group
}

export function buildGraphicMenus(
  commands: readonly GraphicCommand[],
  context: GraphicMenuContext,
): GraphicMenuModel[] {
  const menus = GRAPHIC_MENUS.map(([label, builtins]): GraphicMenuModel => {
    const menu: GraphicMenuModel = { label, groups: [] }
    // The entry objects themselves are pushed, not copies, so models from different calls share
    // them and must not change them.
    if (builtins.length > 0) groupOf(menu, null).entries.push(...builtins)
    return menu
  })
  for (const command of commands) {
    const [name, section] = command.menu
    if (!name) continue
    for (const [built, entry] of commandMenuEntries(command, context)) {
      // A name outside the fixed list gets a menu at the end, but only once a command has an entry
      // for it.
      let menu = menus.find(({ label }) => label === name)
      if (!menu) menus.push((menu = { label: name, groups: [] }))
      groupOf(menu, built.group ?? section ?? null).entries.push(entry)
    }
  }
  return menus
}
