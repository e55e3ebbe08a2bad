/*
 * Checks the commands for keys, effects, layer styles, presets and expressions by running them on
 * a Desk and reading the layers afterwards. A Desk is changed by run and returned from it, so
 * calls can be chained or made one by one. The tests use can to get the message of a refusal, and
 * compare doc by identity where a command must change nothing.
 */
import { describe, expect, test } from 'vitest'
import { frameToTicks } from '@/common/time'
import { layerEffectInstances } from '../effects/instances'
import { layerToPreset, readPreset } from '../presets'
import { layerStylesAt } from '../styles'
import { COMP, Desk, SECOND } from '../testing'
import { textAnimatorGroups } from '../text'

/**
 * Ticks of a frame at the rate of the test composition.
 */
const frame = (n: number) => frameToTicks(n, COMP.fps)
const rotation = { layerId: 'A', path: 'transform/rotation' }

/** A null "A" that turns, with keys k0 k1 k2 at the first three seconds. */
function turning() {
  // The values are 0, 90 and 180 degrees at 0, 1 and 2 seconds, an even pace that the numbers
  // expected further down are based on.
  const work = new Desk().run('layer.new.solid', { layerId: 'A' })
  work.run('prop.toggleAnimated', { ...rotation, t: 0, keyId: 'k0' })
  for (const n of [1, 2]) work.run('prop.set', { ...rotation, value: 90 * n, t: n * SECOND, keyId: `k${n}` })
  return work
}
/**
 * Keys are named by layer, path and id together, since a command may take keys of several
 * properties at once.
 */
const refs = (...ids: string[]) => ({ keyRefs: ids.map((keyId) => ({ ...rotation, keyId })) })
const keys = (work: Desk) => work.property('A', 'transform/rotation').keys

describe('keys', () => {
  test('move together, and take the place of what lies there', () => {
    // The 5 extra ticks must vanish, as moved keys land on whole frames. k1 arrives at 2 s and
    // replaces k2, while k0 takes the place k1 has just left without removing it.
    const work = turning().run('keys.move', { ...refs('k0', 'k1'), deltaTicks: SECOND + 5 })
    expect(keys(work).map(({ id, t }) => [id, t / SECOND])).toEqual([
      ['k0', 1],
      ['k1', 2],
    ])
  })

  test('leave behind what is seen when the last one goes', () => {
    // Once k0 and k2 are gone, k1 alone holds 90, and this becomes the plain value.
    const work = turning().run('keys.delete', refs('k0', 'k2')).run('keys.delete', refs('k1'))
    expect(work.property('A', 'transform/rotation')).toMatchObject({ keys: [], value: 90 })
    // With all keys deleted at once, the value at the playhead counts: halfway between 90 and 180
    // lies 135.
    const whole = turning()
      .at(1.5)
      .run('keys.delete', refs('k0', 'k1', 'k2'))
    expect(whole.property('A', 'transform/rotation')).toMatchObject({ keys: [], value: 135 })
  })

  test('of a fade that go before anything is seen leave the title as it will be', () => {
    const fade = { layerId: 'A', path: 'transform/opacity' }
    const steps = [0, 100].map((v, second) => ({ t: second * SECOND, v }))
    // At 0.1 s the fade has hardly begun. Keeping what is seen there would leave the layer almost
    // invisible for good, so 100 is expected, the value the fade leads to.
    const faded = turning()
      .at(0.1)
      .run('prop.setKeys', { ...fade, keys: steps })
    // The keys were set without ids, so the ids they were given have to be read back.
    const all = faded.property('A', fade.path).keys.map(({ id }) => ({ ...fade, keyId: id }))
    faded.run('keys.delete', { keyRefs: all })
    expect(faded.property('A', fade.path)).toMatchObject({ keys: [], value: 100 })
  })

  test('are eased, held, and added where the playhead is', () => {
    const work = turning().run('keys.easyEase', { ...refs('k1'), side: 'in' })
    // Only the incoming side is eased; the outgoing one stays linear.
    expect(keys(work)[1]).toMatchObject({
      inInterp: 'bezier',
      outInterp: 'linear',
      easeIn: { influence: 33.33 },
    })
    // The new key at half a second takes the value seen there. As k0 is held this is 0, where a
    // linear way to 90 would give 45.
    work
      .run('keys.setInterp', { ...refs('k0'), out: 'hold' })
      .at(0.5)
      .run('keys.add', rotation)
    expect(keys(work)[1]).toMatchObject({ t: frame(15), v: 0 })
  })

  test('between others can glide, and stay where they were seen when they stop', () => {
    const work = turning()
    // The first key has no neighbour before it from which a time could be worked out.
    expect(work.can('keys.setRoving', { ...rotation, keyIds: ['k0'], roving: true })).toMatch('erste')
    // Setting a value at the time of an existing key changes that key and keeps its id. The way is
    // now 0, 45, 180: a quarter of it lies before k1, so at an even pace k1 falls on a quarter of
    // the 2 seconds.
    work.run('prop.set', { ...rotation, value: 45, t: SECOND })
    work.run('keys.setRoving', { ...rotation, keyIds: ['k1'], roving: true })
    work.run('keys.setRoving', { ...rotation, keyIds: ['k1'], roving: false })
    // Switching roving off keeps the time reached by gliding and doesn't bring back the old one at
    // 1 s.
    expect(keys(work)[1]!.t).toBe(SECOND / 2)
  })
})

describe('effects and styles', () => {
  test('are added with their values, switched, copied and put back to their defaults', () => {
    const work = new Desk().run('layer.new.solid', { layerId: 'A' }).run('layer.new.null', { layerId: 'N' })
    const one = { layerId: 'A', instanceIds: ['fx'] }
    work.run('effect.add', { layerIds: ['A'], effectId: 'blur', params: { radius: 30 }, instanceId: 'fx' })
    work
      .run('effect.duplicate', one)
      .run('effect.toggle', { ...one, enabled: false })
      .run('effect.reset', one)
    // The original comes first: it is off and back at its default of 15, since a reset doesn't
    // touch the switch. The copy was made before both steps and keeps 30.
    const shown = layerEffectInstances(work.layer('A'), 0).map(({ enabled, params }) => [
      enabled,
      params.radius,
    ])
    expect(shown).toEqual([
      [false, 15],
      [true, 30],
    ])
    expect(work.can('effect.add', { layerIds: ['N'], effectId: 'blur' })).toBe(
      'Null-Objekte haben keine Effekte',
    )
    expect(work.can('effect.add', { layerIds: ['A'], effectId: 'echo' })).toMatch('Bildverlauf')
  })

  test('a style that is off shows nothing, and switching off what is not there changes nothing', () => {
    const work = new Desk().run('layer.new.solid', { layerId: 'A' })
    const before = work.doc
    const style = { layerIds: ['A'], style: 'dropShadow' }
    // Identity and not just equality: the same document has to come back.
    expect(work.run('style.enable', { ...style, enabled: false }).doc).toBe(before)
    work.run('style.enable', { ...style, enabled: true })
    work.run('prop.set', { layerId: 'A', path: 'styles/dropShadow/size', value: 33 })
    expect(layerStylesAt(work.layer('A'), 0)).toMatchObject([{ style: 'dropShadow', params: { size: 33 } }])
    // The reset comes while the style is still on, so that switching it off is what empties the
    // list.
    work.run('style.reset', style).run('style.enable', { ...style, enabled: false })
    expect(layerStylesAt(work.layer('A'), 0)).toEqual([])
  })
})

test('a preset carries effects, styles and animators to another layer, from the time on where it is applied', () => {
  // T gets one of everything, with a style that is switched on and one that is switched off again.
  // U has an animator of its own, so that the names collide.
  const work = new Desk()
    .run('layer.new.text', { layerId: 'T' })
    .run('layer.new.text', { layerId: 'U' })
    .run('effect.add', { layerIds: ['T'], effectId: 'blur', instanceId: 'fx' })
    .run('style.enable', { layerIds: ['T'], style: 'stroke', enabled: true })
    .run('style.enable', { layerIds: ['T'], style: 'colorOverlay', enabled: true })
    .run('style.enable', { layerIds: ['T'], style: 'colorOverlay', enabled: false })
    .run('text.animator.add', { layerIds: ['T', 'U'], properties: ['opacity'] })
    .run('prop.toggleAnimated', { layerId: 'T', path: 'transform/opacity', t: frame(5) })
    .run('prop.toggleAnimated', { layerId: 'T', path: 'effects/fx/radius', t: frame(8) })
  // The way through JSON shows that a preset survives being stored as text.
  const preset = readPreset(JSON.parse(JSON.stringify(layerToPreset(work.layer('T')))))!
  // Times in a preset count from its earliest key. That is the opacity key at frame 5, so the
  // radius key at frame 8 is stored as 3.
  expect(preset.effects[0]!.props[0]!.keys[0]!.t).toBe(frame(3))
  // An effect that nobody knows must be skipped without spoiling the others, hence just one
  // instance on U below.
  const more = { ...preset, effects: [...preset.effects, { effectId: 'gone', enabled: true, props: [] }] }
  work.run('preset.apply', { layerIds: ['U'], preset: more, at: SECOND })
  // The applied effect has a new id, so it is addressed by its position. Its key lies 3 frames
  // after the time of applying.
  expect(work.property('U', 'effects/#1/radius').keys).toMatchObject([{ t: SECOND + frame(3) }])
  expect(layerEffectInstances(work.layer('U'), 0)).toHaveLength(1)
  // The overlay that was switched off on T doesn't show up on U.
  expect(layerStylesAt(work.layer('U'), 0)).toMatchObject([{ style: 'stroke' }])
  expect(textAnimatorGroups(work.layer('U')).map(({ name }) => name)).toEqual(['Animator 1', 'Animator 2'])
  expect(work.can('preset.apply', { layerIds: ['U'], preset: {}, at: 0 })).toBe('Ungültiger Wert')
})

test('an expression that would do nothing is refused, and an old one can be taken away', () => {
  const work = turning()
  expect(work.can('prop.setExpression', { ...rotation, src: 'time * 90' })).toMatch('noch nicht')
  const before = work.doc
  // Blank text means taking the expression away. There is none here, so the document stays the
  // same object.
  expect(work.run('prop.setExpression', { ...rotation, src: '  ' }).doc).toBe(before)
})
