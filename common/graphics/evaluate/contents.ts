/*
 * Walks the items of a shape layer in order and returns what its paints draw, from the bottom up.
 * Shapes add paths to a running list, paints remember the list as it stands, and operators rewrite
 * the path stores behind it, so they also reach paints that came before. Groups are walked by a
 * walk of their own, whose draws and paths are then moved into the outer space. Paths are resolved
 * only after the whole walk, since any later operator may still change them. Contents without
 * movement are evaluated once and kept.
 */
import { getOrMake, keptFor } from '@/common/basics'
import { ticksToSeconds } from '@/common/time'
import { movingValueAt } from '../keys/speed'
import { findGroup, isPropertyGroup, leavesOf } from '../model/tree'
import type { BezierPath, GraphicGroup, GraphicValue } from '../model/types'
import { isPathOperatorKind, operatorParams, SHAPE_PATH_OPERATORS } from '../operators'
import { isActiveItem, itemChildren, itemKind } from '../shapes/item'
import { GROUP_TRANSFORM, type ShapeItemKind } from '../shapes/kinds'
import { isIdentity, type Mat3, mat3Identity, mat3Multiply, placementMatrix } from './matrix'
import {
  flatEntries,
  isMergeNode,
  MERGE_MODES,
  type MergeTree,
  mapEntries,
  type PathNode,
  type ResolvedPaths,
  resolvePaths,
} from './merge'
import { type ShapePaint, shapePaintAt } from './paint'
import { entryPaths, newEntry, type PathStore } from './pathStore'
import { isPrimitiveKind, shapePrimitivePath } from './primitives'
import { type RepeaterCopy, repeaterCopies } from './repeat'
import { groupReader } from './transform'

export interface ShapeDraw {
  /** In the space of the group that holds the paint. */
  paths: readonly BezierPath[]
  /** From there to the layer's space. */
  matrix: Mat3
  /** 0 to 1: groups and repeaters around the paint. */
  opacity: number
  paint: ShapePaint
  /**
   * Says how merged paths combine; its numbers are indexes into `paths`.
   */
  merge?: MergeTree
}

interface PendingDraw extends Omit<ShapeDraw, 'paths' | 'merge'> {
  /** Shared by all paints that draw the same paths. */
  nodes: readonly PathNode[]
}

/** What comes after a group in the lists around it: only then it matters what becomes of its paths. */
interface Following {
  /**
   * A later paint or operator will look at the paths; if none does, repeaters needn't copy them.
   */
  reader: boolean
  /**
   * A later operator will rewrite path stores, so copies must not share them.
   */
  operator: boolean
}

const PAINTS = new Set<ShapeItemKind | null>(['fill', 'stroke', 'gfill', 'gstroke'])

/**
 * Leaves out the group's opacity, which `addGroup` reads by itself.
 */
export function groupTransformMatrix(group: GraphicGroup, t: number): Mat3 {
  const { number, pair } = groupReader(findGroup(group, 'transform'), t)
  const start = GROUP_TRANSFORM as { scale: [number, number] }
  return placementMatrix({
    anchor: pair('anchor', [0, 0]),
    position: pair('position', [0, 0]),
    scale: pair('scale', start.scale),
    rotation: number('rotation', 0),
    skew: number('skew', 0),
    skewAxis: number('skewAxis', 0),
  })
}

/**
 * The state of one list of items. `nodes` is replaced and never changed in place, because paints
 * hold on to the list they saw; the stores inside its entries are shared and do change. New shapes
 * thus stay out of earlier paints, while operators reach them.
 */
class ContentsWalk {
  /** Paths so far, the latest last. */
  nodes: readonly PathNode[] = []
  /** Each entry was drawn by one item; the first item lies on top. */
  private layers: PendingDraw[][] = []

  constructor(
    private readonly t: number,
    /** Shared by all repeaters: those inside each other multiply. */
    private readonly room: { copies: number },
  ) {}

  get draws(): PendingDraw[] {
    // The first item lies on top and must be drawn last.
    return this.layers.toReversed().flat()
  }

  walk(items: readonly GraphicGroup[], after: Following): this {
    const active = items.filter(isActiveItem)
    const kinds = active.map(itemKind)
    for (const [index, item] of active.entries()) {
      const rest = kinds.slice(index + 1)
      // What follows the group around this list counts as well, since its operators also reach the
      // paths in here.
      const operator = after.operator || rest.some(isPathOperatorKind)
      this.add(item, kinds[index]!, {
        operator,
        reader: after.reader || operator || rest.some((kind) => PAINTS.has(kind)),
      })
    }
    return this
  }

  private add(item: GraphicGroup, kind: ShapeItemKind | null, after: Following) {
    // A push would also give the new shape to paints that came before it.
    if (isPrimitiveKind(kind)) this.nodes = [...this.nodes, newEntry(shapePrimitivePath(item, kind, this.t))]
    else if (kind === 'group') this.addGroup(item, after)
    else if (isPathOperatorKind(kind)) this.operate(item, kind)
    else if (kind === 'merge') this.merge(item)
    else if (kind === 'repeater') this.repeat(item, after)
    else {
      const paint = shapePaintAt(item, kind, this.t)
      if (paint) this.layers.push([{ nodes: this.nodes, matrix: mat3Identity(), opacity: 1, paint }])
    }
  }

  private addGroup(group: GraphicGroup, after: Following) {
    // The inner walk starts with no paths, so its paints can't draw shapes from outside, but it
    // takes its copies from the same room.
    const inner = new ContentsWalk(this.t, this.room).walk(itemChildren(group, false), after)
    const matrix = groupTransformMatrix(group, this.t)
    const opacity = groupReader(findGroup(group, 'transform'), this.t).number('opacity', 100) / 100
    // Paths stay in the group's space and only matrices and opacities are multiplied: a draw at
    // 0.5 in a group at 50 % ends at 0.25.
    this.layers.push(
      inner.draws.map((draw) => ({
        ...draw,
        matrix: mat3Multiply(matrix, draw.matrix),
        opacity: draw.opacity * opacity,
      })),
    )
    // The moved entries keep their stores, so an operator after the group still changes what the
    // paints inside it draw.
    this.nodes = [...this.nodes, ...moved(inner.nodes, matrix)]
  }

  private operate(item: GraphicGroup, kind: keyof typeof SHAPE_PATH_OPERATORS) {
    const values: Record<string, GraphicValue> = {}
    for (const leaf of item.children)
      if (!isPropertyGroup(leaf) && !leaf.matchName.startsWith('_'))
        values[leaf.matchName] = movingValueAt(leaf, this.t)
    const entries = flatEntries(this.nodes)
    // Operators work on all paths together, in the space of this list, because some of them
    // measure across paths.
    const given = entries.map(entryPaths)
    const context = { t: ticksToSeconds(this.t), seed: 0 }
    const results = SHAPE_PATH_OPERATORS[kind](given.flat(), operatorParams(values), context)
    let at = 0
    for (const [index, { store, chain }] of entries.entries()) {
      const old = given[index]!
      // There is one result for each path given, in the same order, and each may hold none or
      // several paths. Entries with 1 and 2 paths take results 0 to 1 and 1 to 3.
      const next = results.slice(at, at + old.length).flat()
      at += old.length
      // An entry whose paths come back as the same objects keeps its store and chain untouched.
      if (next.length === old.length && next.every((path, i) => path === old[i])) continue
      store.paths = next
      // Records in which space the new paths lie, so that a paint inside a group can still have
      // them in its own.
      store.chain = chain
    }
  }

  private merge(item: GraphicGroup) {
    const [only, ...more] = this.nodes
    // With no paths, or just one merge, there is nothing left to combine.
    if (!only || (isMergeNode(only) && more.length === 0)) return
    const stored = groupReader(item, this.t).read('mode')
    // Paints before this item keep the unmerged list. An unknown mode counts as 'add'.
    this.nodes = [{ mode: MERGE_MODES.find((mode) => mode === stored) ?? 'add', parts: this.nodes }]
  }

  private repeat(item: GraphicGroup, after: Following) {
    // What one copy costs: its draws or its paths, whichever are more, and at least 1, so that
    // empty contents use up room too. With room for 20,000 and 3 draws, 6,666 copies fit.
    const each = Math.max(1, this.draws.length, after.reader ? flatEntries(this.nodes).length : 0)
    const most = Math.floor(this.room.copies / each)
    // Without room the contents stay as they are, once, instead of vanishing.
    if (most === 0) return
    const copies = repeaterCopies(item, this.t, most).map((copy) => this.copied(copy, after))
    this.room.copies -= copies.length * each
    const isAbove = groupReader(item, this.t).read('composite') === 'above'
    // All copies become one layer, as they now belong to one item. Later copies lie below earlier
    // ones unless the item says 'above'.
    this.layers = [(isAbove ? copies : copies.toReversed()).flatMap(({ draws }) => draws)]
    // Paths follow the order of the copies whichever lies on top, so a trim over all of them
    // starts at the first.
    this.nodes = copies.flatMap(({ nodes }) => nodes)
  }

  private copied({ matrix, opacity }: RepeaterCopy, after: Following) {
    // Operators that follow change each copy by itself, so each needs paths of its own.
    const stores = new Map<PathStore, PathStore>()
    // Within one copy, paints that shared a list or a store must go on sharing it; otherwise an
    // operator would change the paths but not the paints that draw them.
    const snapshots = new Map<readonly PathNode[], readonly PathNode[]>()
    // A shallow copy is enough, because operators replace the fields of a store and don't alter
    // the paths in them.
    const ownStore = (store: PathStore) => getOrMake(stores, store, () => ({ ...store }))
    const copyOf = (nodes: readonly PathNode[]) =>
      mapEntries(nodes, (entry) => ({ ...entry, store: ownStore(entry.store) }))
    const own = (nodes: readonly PathNode[]) =>
      after.operator ? getOrMake(snapshots, nodes, () => copyOf(nodes)) : nodes
    return {
      draws: this.draws.map((draw) => ({
        ...draw,
        nodes: own(draw.nodes),
        matrix: mat3Multiply(matrix, draw.matrix),
        opacity: draw.opacity * opacity,
      })),
      nodes: after.reader ? moved(own(this.nodes), matrix) : [],
    }
  }
}

/**
 * The new matrix goes to the end, so a chain runs from the innermost space outwards.
 */
const moved = (nodes: readonly PathNode[], matrix: Mat3): readonly PathNode[] =>
  isIdentity(matrix) ? nodes : mapEntries(nodes, ({ store, chain }) => ({ store, chain: [...chain, matrix] }))

function evaluate(contents: GraphicGroup, t: number, copies: number): ShapeDraw[] {
  const walk = new ContentsWalk(t, { copies })
  const { draws } = walk.walk(itemChildren(contents, true), { reader: false, operator: false })
  // Copies that share a list are resolved once, however many there are.
  const resolved = new Map<readonly PathNode[], ResolvedPaths>()
  return draws.map(({ nodes, ...draw }) => ({
    ...draw,
    ...getOrMake(resolved, nodes, () => resolvePaths(nodes)),
  }))
}

/**
 * Doesn't look into disabled items, so a wiggle in a disabled group doesn't count.
 */
const hasActive = (kind: ShapeItemKind, container: GraphicGroup, top = true): boolean =>
  itemChildren(container, top)
    .filter(isActiveItem)
    .some((item) => itemKind(item) === kind || hasActive(kind, item, false))

interface ContentsFacts {
  /** Changes although no value does. */
  wiggles: boolean
  repeats: boolean
  animated: ReturnType<typeof leavesOf>
  still?: ShapeDraw[]
}

export const contentsFacts = keptFor(
  (contents: GraphicGroup): ContentsFacts => ({
    wiggles: hasActive('wiggle', contents),
    repeats: hasActive('repeater', contents),
    animated: leavesOf(contents).filter(({ keys }) => keys.length > 0),
  }),
)

/** Copies that a picture may have in all; its layers share them. */
export const MOST_IN_PICTURE = 20_000

export function evaluateShapeContents(
  contents: GraphicGroup,
  t: number,
  copies = MOST_IN_PICTURE,
): ShapeDraw[] {
  const known = contentsFacts(contents)
  // A wiggle changes with time without any keys, so it rules out a kept result just as keys do.
  if (known.wiggles || known.animated.length > 0) return evaluate(contents, t, copies)
  // The same array goes to every later caller, so it must not be changed.
  return (known.still ??= evaluate(contents, t, copies))
}
