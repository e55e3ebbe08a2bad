import { clamp } from '@/common/basics'
import { shallowEqual } from '@/common/store'
import { makeGraphicId } from './ids'
import type { GraphicGroup, GraphicLayer, GraphicLeaf, GraphicProperty, GraphicValue, Vec2 } from './types'

const dimsOf = (value: GraphicValue) =>
  Array.isArray(value) ? value.length : typeof value === 'object' ? 0 : 1

export const makeProperty = (
  matchName: string,
  name: string,
  value: GraphicValue,
  uid = makeGraphicId('p'),
): GraphicLeaf => ({ uid, matchName, name, value, keys: [], dims: dimsOf(value) })

export const makePropertyGroup = (
  matchName: string,
  name: string,
  children: readonly GraphicProperty[] = [],
  uid = makeGraphicId('p'),
): GraphicGroup => ({ uid, matchName, name, children })

export const isPropertyGroup = (entry: GraphicProperty | null | undefined): entry is GraphicGroup =>
  entry != null && 'children' in entry

type Parent = GraphicGroup | null | undefined

export function findLeafProperty(group: Parent, matchName: string): GraphicLeaf | null {
  const found = group?.children.find((entry) => entry.matchName === matchName)
  return found && !isPropertyGroup(found) ? found : null
}

export function findGroup(group: Parent, matchName: string): GraphicGroup | null {
  const found = group?.children.find((entry) => entry.matchName === matchName)
  return isPropertyGroup(found) ? found : null
}

export const childGroups = (group: Parent): GraphicGroup[] => group?.children.filter(isPropertyGroup) ?? []

/** Every value below a group, in the order in which they are shown. */
export const leavesOf = (group: GraphicGroup): GraphicLeaf[] =>
  group.children.flatMap((entry) => (isPropertyGroup(entry) ? leavesOf(entry) : entry))

function indexOfStep(group: GraphicGroup, step: string): number {
  if (!step.startsWith('#')) return group.children.findIndex((entry) => entry.matchName === step)
  const place = Number(step.slice(1))
  return Number.isInteger(place) && place >= 1 && place <= group.children.length ? place - 1 : -1
}

function indexPathOfUid(group: GraphicGroup, uid: string): number[] | null {
  for (const [index, entry] of group.children.entries()) {
    if (!isPropertyGroup(entry)) {
      if (entry.uid === uid) return [index]
      continue
    }
    const below = indexPathOfUid(entry, uid)
    if (below) return [index, ...below]
  }
  return null
}

/** Where a value lies: "transform/position", "effects/#2/radius", or "@" and its uid. Groups have no address. */
function propertyIndexPath(group: GraphicGroup, path: string): number[] | null {
  if (path.startsWith('@')) return indexPathOfUid(group, path.slice(1))
  const indexes: number[] = []
  let entry: GraphicProperty = group
  for (const step of path.split('/')) {
    if (!isPropertyGroup(entry)) return null
    const index = indexOfStep(entry, step)
    if (index < 0) return null
    indexes.push(index)
    entry = entry.children[index]!
  }
  return isPropertyGroup(entry) ? null : indexes
}

type WithRoot = Pick<GraphicLayer, 'root'>

export function findProperty({ root }: WithRoot, path: string): GraphicLeaf | null {
  const indexes = propertyIndexPath(root, path)
  if (!indexes) return null
  let entry: GraphicProperty = root
  for (const index of indexes) entry = (entry as GraphicGroup).children[index]!
  return entry as GraphicLeaf
}

export function propertyPathOf({ root }: WithRoot, uid: string): string | null {
  const indexes = indexPathOfUid(root, uid)
  if (!indexes) return null
  const steps: string[] = []
  let entry: GraphicProperty = root
  for (const index of indexes) {
    entry = (entry as GraphicGroup).children[index]!
    steps.push(entry.matchName)
  }
  return steps.join('/')
}

/** The group with other children; itself when they are the same ones in the same order. */
export const withChildren = <Group extends GraphicGroup>(
  group: Group,
  children: readonly GraphicProperty[],
): Group => (shallowEqual(children, group.children) ? group : { ...group, children })

export const replaceChild = <Group extends GraphicGroup>(
  group: Group,
  index: number,
  child: GraphicProperty,
): Group => withChildren(group, group.children.with(index, child))

/** The group without some of its children; itself when it has none of them. */
export const withoutChildren = (group: GraphicGroup | null, names: readonly string[]): GraphicGroup | null =>
  group &&
  withChildren(
    group,
    group.children.filter(({ matchName }) => !names.includes(matchName)),
  )

/** A group with more children, made when it is missing. */
export function withMore(
  old: GraphicGroup | null,
  matchName: string,
  name: string,
  more: readonly GraphicProperty[],
): GraphicGroup {
  const group = old ?? makePropertyGroup(matchName, name)
  return { ...group, children: [...group.children, ...more] }
}

/** The list with the entry of a name at another place; the very same list when it stays. */
export function movedTo<Entry extends GraphicProperty>(
  list: readonly Entry[],
  name: string,
  toIndex: number,
): readonly Entry[] {
  const from = list.findIndex(({ matchName }) => matchName === name)
  const to = clamp(toIndex, 0, list.length - 1)
  return from === to ? list : list.toSpliced(from, 1).toSpliced(to, 0, list[from]!)
}

function updateAt(
  group: GraphicGroup,
  [index, ...rest]: readonly number[],
  change: (leaf: GraphicLeaf) => GraphicLeaf,
): GraphicGroup {
  const child = group.children[index!]!
  return replaceChild(group, index!, isPropertyGroup(child) ? updateAt(child, rest, change) : change(child))
}

/** The layer with one value changed; the very same layer when there is no such value or it stayed. */
export function updatePropertyAt<Layer extends WithRoot>(
  layer: Layer,
  path: string,
  change: (leaf: GraphicLeaf) => GraphicLeaf,
): Layer {
  const indexes = propertyIndexPath(layer.root, path)
  return indexes ? withRoot(layer, updateAt(layer.root, indexes, change)) : layer
}

export const withRoot = <Layer extends WithRoot>(layer: Layer, root: GraphicGroup): Layer =>
  root === layer.root ? layer : { ...layer, root }

/** The layer with something else at the top of its tree; `null` takes it away, or adds what is missing. */
export function replaceEntry<Layer extends WithRoot>(
  layer: Layer,
  old: GraphicProperty | null,
  next: GraphicProperty | null,
): Layer {
  const { root } = layer
  if (next === old) return layer
  const children = old
    ? root.children.flatMap((entry) => (entry === old ? (next ?? []) : entry))
    : [...root.children, next!]
  return { ...layer, root: { ...root, children } }
}

/** The layer with one group of its tree changed, by the same rules. */
export function updateGroup<Layer extends WithRoot>(
  layer: Layer,
  matchName: string,
  change: (group: GraphicGroup | null) => GraphicGroup | null,
): Layer {
  const old = findGroup(layer.root, matchName)
  return replaceEntry(layer, old, change(old))
}

/** The group with every value changed, at any depth; what stayed the same is shared. */
export const mapLeaves = (group: GraphicGroup, change: (leaf: GraphicLeaf) => GraphicLeaf): GraphicGroup =>
  withChildren(
    group,
    group.children.map((entry) => (isPropertyGroup(entry) ? mapLeaves(entry, change) : change(entry))),
  )

const move = ([x, y]: Vec2, [dx, dy]: Vec2): Vec2 => [x - dx, y - dy]

/** Everything that a place or path ever is, moved back by the same way. */
export function movedLeaf(leaf: GraphicLeaf, shift: Vec2): GraphicLeaf {
  if (shift[0] === 0 && shift[1] === 0) return leaf
  const moved = (value: GraphicLeaf['value']): GraphicLeaf['value'] =>
    typeof value === 'object' && 'vertices' in value
      ? { ...value, vertices: value.vertices.map((vertex) => move(vertex, shift)) }
      : move(value as unknown as Vec2, shift)
  return { ...leaf, value: moved(leaf.value), keys: leaf.keys.map((key) => ({ ...key, v: moved(key.v) })) }
}

/** A working expression; a blank one or one that is switched off does nothing. */
export const hasActiveExpression = ({ expression }: GraphicLeaf): boolean =>
  expression?.enabled === true && typeof expression.src === 'string' && expression.src.trim() !== ''

/** A copy that shares no identifier with the original. */
export function withFreshIds<Entry extends GraphicProperty>(entry: Entry): Entry {
  const uid = makeGraphicId('p')
  if (isPropertyGroup(entry)) return { ...entry, uid, children: entry.children.map(withFreshIds) }
  const keys = (entry as GraphicLeaf).keys.map((key) => ({ ...key, id: makeGraphicId('key') }))
  return { ...entry, uid, keys }
}
