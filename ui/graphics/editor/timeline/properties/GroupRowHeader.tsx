/*
 * Draws the heading of a group of values, with a button to fold it and the actions that fit its
 * kind. Menu items arrive as descriptions that hold a command, and `entryOf` turns them into
 * entries that run it through the desk. Groups of text get `TextActions`, those of shapes get
 * `ShapeActions`, which also asks the desk whether a command can run now. The layer's lock
 * disables the actions but not the folding.
 */
import { memo } from 'react'
import { ENABLED_LEAF, findLayer, type GraphicLayer } from '@/common/graphics'
import { cx, Icon, IconButton, MenuButton, type MenuEntry, PlainButton } from '@/ui/shell/kit'
import {
  type GroupRow,
  type RowMenuItem,
  removeMenuCommand,
  selectorMenuItems,
  shapeAddMenuGroups,
  shapeItemMenuItems,
  textAnimatorMenuItems,
} from '../../properties'
import { type TimelineDesk, useDesk } from '../desk'
import { Indent, ROW_CLASS } from './PropertyRowEditor'

/**
 * Takes the desk first, so that the result can be handed straight to `map`.
 */
const entryOf =
  ({ run }: Pick<TimelineDesk, 'run'>) =>
  ({ label, disabled, danger, command }: RowMenuItem): MenuEntry => ({
    label,
    disabled,
    danger,
    onSelect: () => run(command.id, command.params),
  })

const SMALL = { size: 'xs', iconSize: 16, className: 'size-6!' } as const

/**
 * Which buttons show depends on the kind of menu: 'text' and 'animator' can animate, 'animator'
 * can also add a selector, and the remove button shows when there is a command for it. The entries
 * are functions, so the animate menu looks up the layer as it is when they are called and falls
 * back to the one from the props.
 */
function TextActions({ menu, layer }: { menu: NonNullable<GroupRow['menu']>; layer: GraphicLayer }) {
  const desk = useDesk()
  const { compId, run, getComp } = desk
  const { id, switches } = layer
  // The menu of the text as a whole belongs to no animator, so here the id may be undefined.
  const animatorId = menu.kind === 'text' ? undefined : menu.animatorId
  const remove = removeMenuCommand(compId, id, menu)
  const removeLabel = menu.kind === 'animator' ? 'Animator entfernen' : 'Auswahl entfernen'
  return (
    <>
      {menu.kind !== 'selector' && (
        <MenuButton
          {...SMALL}
          icon="animation"
          title="Animieren"
          disabled={switches.locked}
          entries={() =>
            textAnimatorMenuItems(compId, findLayer(getComp()!, id) ?? layer, animatorId).map(entryOf(desk))
          }
        />
      )}
      {menu.kind === 'animator' && (
        <MenuButton
          {...SMALL}
          icon="add"
          title="Hinzufügen"
          disabled={switches.locked}
          entries={() => selectorMenuItems(compId, id, menu.animatorId).map(entryOf(desk))}
        />
      )}
      {remove && (
        <IconButton
          {...SMALL}
          icon="close"
          title={removeLabel}
          disabled={switches.locked}
          onClick={() => run(remove.id, remove.params)}
        />
      )}
    </>
  )
}

/**
 * `addTo` and `item` are independent: a group may offer adding, editing, both or neither.
 */
function ShapeActions({ shape, layer }: { shape: NonNullable<GroupRow['shape']>; layer: GraphicLayer }) {
  const desk = useDesk()
  const { compId, can } = desk
  const { addTo, item } = shape
  const { locked } = layer.switches
  // What can't be done now says so instead of doing nothing.
  const checked = (entry: RowMenuItem): MenuEntry => {
    // The verdict is true or a reason. The reason becomes the tooltip, except where the item was
    // disabled already, because then the verdict isn't what stops it.
    const verdict = can(entry.command.id, entry.command.params)
    return {
      ...(entryOf(desk)(entry) as object as { label: string }),
      disabled: entry.disabled || verdict !== true,
      title: verdict === true || entry.disabled ? undefined : verdict,
    }
  }
  return (
    <>
      {addTo && (
        <MenuButton
          {...SMALL}
          icon="add"
          title="Hinzufügen"
          disabled={locked}
          entries={() =>
            shapeAddMenuGroups(compId, layer, addTo).flatMap(({ label, items }) => [
              { heading: label },
              ...items.map(checked),
            ])
          }
        />
      )}
      {item && (
        <MenuButton
          {...SMALL}
          icon="more_horiz"
          title="Inhalt bearbeiten"
          disabled={locked}
          entries={() => shapeItemMenuItems(compId, layer.id, item).map(checked)}
        />
      )}
    </>
  )
}

/** A heading in the list of values, with what can be done to the whole group. */
interface GroupRowHeaderProps {
  row: GroupRow
  layer: GraphicLayer
  isOpen: boolean
}

/**
 * The eye exists just for groups that are a shape item, but its column keeps its width so that the
 * names below each other stay aligned. It writes 0 or 1 to the item's enabled value with the
 * ordinary `prop.set`. Folding goes by `uid`, which is also what `openRows` looks up in the closed
 * groups.
 */
export const GroupRowHeader = memo(function GroupRowHeader({ row, layer, isOpen }: GroupRowHeaderProps) {
  const { compId, run, toggleGroup } = useDesk()
  const { name, depth, menu, shape } = row
  const item = shape?.item
  // Names what a press will do, not the present state; without an item it isn't used.
  const label = item?.enabled ? 'Inhalt ausschalten' : 'Inhalt einschalten'
  return (
    <div className={ROW_CLASS} data-path={row.path}>
      <span className="grid w-12 shrink-0 place-items-center">
        {item && (
          <PlainButton
            label={label}
            aria-pressed={item.enabled}
            disabled={layer.switches.locked}
            onClick={() =>
              run('prop.set', {
                compId,
                layerId: layer.id,
                path: `${item.path}/${ENABLED_LEAF}`,
                value: item.enabled ? 0 : 1,
              })
            }
            className="grid size-5 place-items-center rounded text-muted not-disabled:hover:bg-text/10 disabled:opacity-40"
          >
            <Icon name={item.enabled ? 'visibility' : 'visibility_off'} size={14} />
          </PlainButton>
        )}
      </span>
      <Indent depth={depth} />
      <PlainButton
        aria-expanded={isOpen}
        label={isOpen ? 'Gruppe schließen' : 'Gruppe öffnen'}
        onClick={() => toggleGroup(row.uid)}
        className="mr-1 grid size-5 shrink-0 place-items-center rounded text-muted hover:bg-text/10"
      >
        <Icon name={isOpen ? 'expand_more' : 'chevron_right'} size={14} />
      </PlainButton>
      <span
        title={name}
        className={cx('min-w-0 flex-1 truncate font-medium text-xs', item && !item.enabled && 'line-through')}
      >
        {name}
      </span>
      {menu && <TextActions menu={menu} layer={layer} />}
      {shape && <ShapeActions shape={shape} layer={layer} />}
    </div>
  )
})
