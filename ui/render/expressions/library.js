// Runs inside the interpreter. `host` answers texts and numbers only; everything else is made here, so that the
// code of a project never holds anything of the page.
;(() => {
  // Taken into local names first, because the end of this script deletes most globals, Proxy, JSON
  // and host among them. The functions here go on working through these references.
  const { host, Proxy: View } = globalThis
  const { parse, stringify } = JSON
  const { sin, cos, sqrt, floor, abs, min, max, atan2, log, PI } = Math
  const STEP = 0.001
  /** Entries and letters that built-in functions may look at for one value. */
  const MOST_WORK = 2e7
  // Starts at 0 for each run and grows with each guarded call, those made by the functions of this
  // library included.
  let work = 0
  // Texts that read as numbers count, so "12" is 12. A missing value or an infinite one becomes
  // the fallback.
  const ofNumber = (value, fallback = 0) => (Number.isFinite(Number(value)) ? Number(value) : fallback)

  // Each octave doubles the frequency and multiplies the height by ampMult: 10 with 0.5 adds waves
  // of 10, 5 and 2.5. The phase moves the whole pattern, so callers with different phases swing
  // differently.
  const octaveSum = (freq, amp, octaves, ampMult, time, phase) => {
    let sum = 0
    for (let o = 0; o < octaves; o++) {
      sum += amp * ampMult ** o * sin(freq * 2 ** o * time * 6.2832 + 1.618 * o + phase)
    }
    return sum
  }
  // Spreads the samples evenly over the width around the time. Five samples over 0.2 s look at
  // −0.1, −0.05, 0, 0.05 and 0.1 s from it, and times before the start are read at 0.
  const meanAround = (at, time, width, samples) => {
    let sum = 0
    for (let i = 0; i < samples; i++) sum += at(max(0, time + (i / max(1, samples - 1) - 0.5) * width))
    return sum / samples
  }
  // Keeps 32 bits of state in the closure, so each returned function draws its own row and the
  // same seed repeats it. Dividing by 2^32 gives 0 up to just under 1.
  const seedRandom = (seed) => {
    let state = seed | 0
    return () => {
      state = (state + 0x6d2b79f5) | 0
      let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
      mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
      return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
    }
  }
  /** What the running code draws from; made when it first asks. */
  let chance = null
  let occasion = () => ''
  // A frame may be drawn several times, and for a film once more: it has to look the same each time.
  Math.random = () => {
    // Folds the signs of the occasion into one 32-bit seed at the first draw of a run. Later draws
    // go on from the same state, which is why two calls in one run differ.
    chance ??= seedRandom(
      [...occasion()].reduce((sum, sign) => Math.imul(sum ^ sign.codePointAt(0), 16777619), 7),
    )
    return chance()
  }
  // An entry found earlier wins a tie: between 1 and 5, the time 3 gives 1. An empty list gives
  // null.
  const nearest = (list, time) =>
    list.reduce(
      (best, entry) => (best && abs(best.time - time) <= abs(entry.time - time) ? best : entry),
      null,
    )

  // Builds the names that one run of code can see. It first resets the shared state (work, chance
  // and occasion), so nothing of the run before counts. Layers, sound and the like are fetched
  // only when they are first needed.
  function makeScope(input) {
    work = 0
    const { time: t, value: v, duration: D } = input
    const parts = {}
    // The host answers with text, which is parsed here once per run. Code therefore gets copies,
    // and changing them alters nothing outside the interpreter.
    const part = (name) => (name in parts ? parts[name] : (parts[name] = parse(host('part', name))))
    const own = () => part('layer')
    const comp = () => part('comp')
    const layers = () => comp().layers
    const property = input.property
    chance = null
    // The odd factor keeps the times of frames away from where numbers are rounded up.
    occasion = () =>
      [own().id ?? own().index, property, host('part', 'params'), floor(t * 997.13 + 0.37)].join(' ')
    // The place −1 stands for the running clip itself; other layers are named by their index in
    // the composition.
    const valueAt = (name, time) => host('valueAt', -1, String(name), time)
    const here = (time) => valueAt(property, time)
    const keyframes = () => own().keyframes?.[property] ?? []

    // --- properties of layers -------------------------------------------------------------------------------
    const DEFAULTS = { scale: 100, scaleX: 100, scaleY: 100, opacity: 100 }
    // Presents one property, or several as a pair, with everything that code may ask about it. The
    // getters compute when they are read, so a link costs nothing for what it doesn't use.
    const propertyView = (layer, place, keys, defaults) => {
      const at = (key, i, time) => {
        // With keyframes the host works out the value for that time. Without them the stored value
        // holds at all times, and a side of the scale falls back to the single one: { scale: 50 }
        // gives 50 for scaleX, and an empty clip gives 100.
        if (layer.keyframes?.[key]?.length) return host('valueAt', place, key, time)
        return ofNumber(layer.props?.[key] ?? layer.props?.[key.replace(/^scale[XY]$/, 'scale')], defaults[i])
      }
      const isPair = keys.length > 1
      const valuesAt = (time) => (isPair ? keys.map((key, i) => at(key, i, time)) : at(keys[0], 0, time))
      const perPart = (make) => (isPair ? keys.map((key, i) => make(key, i)) : make(keys[0], 0))
      // The slope is taken over one millisecond to either side, in units per second.
      const change = (key, i) => (at(key, i, t + STEP) - at(key, i, t - STEP)) / (2 * STEP)
      return {
        get value() {
          return valuesAt(t)
        },
        valueAtTime: valuesAt,
        wiggle: (freq, amp, octaves = 1, ampMult = 0.5, time = t) =>
          perPart((key, i) => {
            const c = at(key, i, time)
            // The value and the index shift the phase, so the two sides of a pair don't swing in
            // step.
            return c + octaveSum(freq, amp, octaves, ampMult, time, 0.01 * (c + 7.77 * i))
          }),
        smooth: (width = 0.2, samples = 5) =>
          perPart((key, i) => meanAround((time) => at(key, i, time), t, width, samples)),
        get velocity() {
          return change(keys[0], 0)
        },
        get speed() {
          // The length of the velocity over all sides: 3 and 4 a second make 5.
          return sqrt(keys.reduce((sum, key, i) => sum + change(key, i) ** 2, 0))
        },
        get numKeys() {
          return layer.keyframes?.[keys[0]]?.length ?? 0
        },
      }
    }
    const GROUPS = {
      position: { posX: 0, posY: 0 },
      scale: { scaleX: 100, scaleY: 100 },
      anchorPoint: { anchorX: 0, anchorY: 0 },
    }
    // Besides the groups, a link names one of the clip's own properties, such as posX.
    const transformOf = (layer, place) =>
      new View(
        {},
        {
          // Names outside the groups become a view of that single property, with 0 or its usual
          // 100 as default. Symbols answer undefined, since no property is meant by them.
          get: (_, name) => {
            if (typeof name !== 'string') return undefined
            const defaults = GROUPS[name] ?? { [name]: DEFAULTS[name] ?? 0 }
            return propertyView(layer, place, Object.keys(defaults), Object.values(defaults))
          },
        },
      )

    /** Red, green, blue and opacity of a colour, up to 1: as its text, which it still reads as, it could move nothing. */
    const sharesOf = (value) => {
      // Only the form with six digits is split, so numbers, other texts and short colours pass
      // unchanged. #ff8033 becomes 1, 0.502, 0.2 and an opacity of 1.
      if (!/^#[\da-f]{6}$/i.test(value)) return value
      const shares = [1, 3, 5].map((i) => Number(`0x${value.slice(i, i + 2)}`) / 255)
      return Object.defineProperty([...shares, 1], 'toString', { value: () => value })
    }
    // The sides of a point are read by their names or, as those of a place, by their order.
    const sided = (value) => (isPoint(value) ? { 0: value.x, 1: value.y, ...value } : sharesOf(value ?? 0))
    // Finds an effect by name, kind or id. For the running clip only enabled effects count, and
    // its expression controls are tried next; for other layers even disabled ones are found. If
    // nothing matches, value and param answer 0, so the code goes on.
    const effectOf = (layer, onlyEnabled) => (name) => {
      const matches = (entry) => entry.name === name || entry.effectId === name || entry.id === name
      const effect = (layer.effectInstances ?? []).find(
        (entry) => (!onlyEnabled || entry.enabled) && matches(entry),
      )
      if (effect) return { param: (key) => sided(effect.params?.[key]), value: sided(effect.params?.value) }
      const control = onlyEnabled && (layer.expressionControls ?? []).find(matches)
      const value = control ? (control.value ?? 0) : 0
      return { param: () => value, value }
    }
    // Sizes are tried from the source down to the text box, and a width or height of 0 also moves
    // on to the next, ending at 1920 by 1080.
    const sourceRect = (layer) => ({
      top: 0,
      left: 0,
      width: layer.sourceWidth || layer.props?.width || layer.props?.textBox?.width || 1920,
      height: layer.sourceHeight || layer.props?.height || layer.props?.textBox?.height || 1080,
    })
    // A clip that was cut is named by all its pieces, of which one is there.
    const find = (list, wanted) => {
      // One name or a list of them is accepted. The first layer in the composition that fits any
      // of them wins, not the first name: ["gone", "other"] finds the layer "other". A number is
      // compared with the index, which counts from 0 here.
      const names = [wanted].flat()
      return list.findIndex((layer, i) =>
        names.some((name) => layer.name === name || layer.title === name || layer.id === name || i === name),
      )
    }
    const layer = (wanted) => {
      // A link to a layer that is gone stops the code with a message, because a silent 0 would
      // look like a real position.
      const place = find(layers(), wanted)
      if (place < 0) throw new Error('Den Clip, der hier gemeint ist, gibt es nicht mehr')
      const found = layers()[place]
      return {
        name: found.name ?? found.title ?? '',
        index: place,
        props: found.props,
        keyframes: found.keyframes,
        inPoint: found.start ?? found.props?.start ?? 0,
        outPoint: (found.start ?? 0) + (found.duration ?? D),
        transform: transformOf(found, place),
        effect: effectOf(found, false),
        sourceRectAtTime: () => sourceRect(found),
      }
    }

    // --- this property --------------------------------------------------------------------------------------
    const velocityAtTime = (time) => (here(time + STEP) - here(time - STEP)) / (2 * STEP)
    const smooth = (width = 0.2, samples = 5) => meanAround(here, t, width, samples)
    const thisProperty = {
      value: v,
      name: property,
      // Used as text, the property reads as its own name.
      toString: () => property,
      valueAtTime: here,
      // Contains the present value, unlike the plain wiggle function further down, which answers
      // the swing alone.
      wiggle: (freq, amp, octaves = 1, ampMult = 0.5, time = t) =>
        v + octaveSum(freq, amp, octaves, ampMult, time, 0.01 * v),
      smooth,
      get velocity() {
        return velocityAtTime(t)
      },
      get speed() {
        return abs(velocityAtTime(t))
      },
      get numKeys() {
        return keyframes().length
      },
    }
    const markers = () => comp().markers
    /** Keyframes or markers, which code counts from 1. */
    const counted = (entries, describe) => {
      // An index without an entry answers time 0 and index 0 instead of failing, and describe has
      // to cope with undefined for the same reason.
      const told = (entry, i) => ({ time: entry?.time ?? 0, index: entry ? i : 0, ...describe(entry) })
      return {
        key: (i) => told(entries()[i - 1], i),
        nearestKey: (time) => {
          const found = nearest(entries(), time)
          // Counted from 1. With no entries, indexOf gives −1 and the index becomes 0.
          return told(found, entries().indexOf(found) + 1)
        },
        get numKeys() {
          return entries().length
        },
      }
    }
    const { key, nearestKey } = counted(keyframes, (entry) => ({ value: entry?.value ?? 0 }))

    // --- numbers and vectors --------------------------------------------------------------------------------
    const list = (point) => (Array.isArray(point) ? point : [point])
    // A single number is treated as a vector with one side, so the length of −3 is 3. Missing
    // sides count as 0.
    const norm = (vector) => sqrt(list(vector).reduce((sum, c) => sum + (c || 0) ** 2, 0))
    // Finds how far x is along its range, holds that between 0 and 1 and shapes it before mapping
    // it: 0.5 within 0 to 2 is 0.25, which gives 25 between 0 and 100. If both ends of the range
    // are equal, the divisor becomes 1.
    const between = (x, x0, x1, y0, y1, shape) =>
      y0 + (y1 - y0) * shape(min(1, max(0, (x - x0) / (x1 - x0 || 1))))
    // No argument draws from 0 to 1, one from 0 to it, two between them.
    const random = (a, b) => {
      const drawn = Math.random()
      return a === undefined ? drawn : b === undefined ? drawn * a : a + drawn * (b - a)
    }

    // --- spaces ---------------------------------------------------------------------------------------------
    const chain = () => {
      const steps = []
      // Walks from the clip up through its parents. It stops when a layer comes up again, so
      // parents that point at each other don't make it endless.
      for (let current = own(); current && !steps.includes(current); ) {
        steps.push(current)
        const parentId = current.props?.parentId
        current = parentId && layers().find(({ id }) => id === parentId)
      }
      return steps
    }
    // Turns the stored percentages into factors and degrees into radians. A scale per side goes
    // before the single one.
    const placeOf = ({ props = {} }) => ({
      anchor: [props.anchorX ?? 0, props.anchorY ?? 0],
      scale: [(props.scaleX ?? props.scale ?? 100) / 100, (props.scaleY ?? props.scale ?? 100) / 100],
      turn: ((props.rotation ?? 0) * PI) / 180,
      at: [props.posX ?? 0, props.posY ?? 0],
    })
    const turned = ([x, y], angle) => [x * cos(angle) - y * sin(angle), x * sin(angle) + y * cos(angle)]
    const toWorld = (point) =>
      chain().reduce((p, step) => {
        // The order matters: the anchor becomes the origin, then come scale, turn and place, and
        // the result goes on to the parent. With scale 50 and posX 100, the point 20 lands at 110.
        const { anchor, scale, turn, at } = placeOf(step)
        const [x, y] = turned([(p[0] - anchor[0]) * scale[0], (p[1] - anchor[1]) * scale[1]], turn)
        return [x + at[0], y + at[1]]
      }, point)
    const fromWorld = (point) =>
      chain().reduceRight((p, step) => {
        // Undoes the steps of toWorld in reverse, from the outermost parent inwards: 110 becomes
        // 20 again. A side scaled to 0 has no way back and answers the anchor.
        const { anchor, scale, turn, at } = placeOf(step)
        return turned([p[0] - at[0], p[1] - at[1]], -turn).map(
          (c, i) => anchor[i] + (scale[i] ? c / scale[i] : 0),
        )
      }, point)

    // --- sound ----------------------------------------------------------------------------------------------
    const sound = () => part('sound')
    // The limits are shares of the spectrum, whatever its length. Of ten bins, 0 to 0.15 takes
    // only the first. The mean is divided by 255 to reach 0 to 1, and an empty slice answers 0.
    const band = (from, to) => {
      const bins = sound().frequencyData ?? []
      const slice = bins.slice(floor(from * bins.length), floor(to * bins.length))
      return slice.length ? slice.reduce((sum, bin) => sum + bin, 0) / slice.length / 255 : 0
    }

    /** Worked out when code asks for them. */
    const asked = {
      // These are functions, and the scope calls them when their name is read; code sees the
      // result, as in `index`, without parentheses.
      index: () => own().index ?? 0,
      inPoint: () => own().start ?? 0,
      outPoint: () => (own().start ?? 0) + (own().duration ?? D),
      source: () => ({ width: own().sourceWidth || 1920, height: own().sourceHeight || 1080 }),
      // A copy of the clip's data with a live transform added. The definition keeps transform out
      // of the copy's enumerable keys.
      thisLayer: () => Object.defineProperty({ ...own() }, 'transform', { value: transformOf(own(), -1) }),
      thisComp: () => {
        const { width, height, frameDuration } = comp()
        return {
          width: width || 1920,
          height: height || 1080,
          duration: D,
          numLayers: layers().length,
          frameDuration: frameDuration || 1 / 30,
          layers: layers(),
          markers: markers(),
          layer,
        }
      },
      markers,
      numKeys: () => keyframes().length,
      audioLevels: () => sound().audioLevels,
      frequencyData: () => sound().frequencyData,
      effect: () => effectOf(own(), true),
    }
    // Holds what the code assigns. It is looked up before the given names, so code may use a name
    // such as time for itself until the run ends.
    const locals = {}
    const known = {
      Math,
      time: t,
      value: v,
      duration: D,
      thisProperty,
      sourceRectAtTime: () => sourceRect(own()),
      layer,
      // Another composition, found by id or name. An unknown one answers defaults: 1920 by 1080,
      // 10 s and no layers.
      comp: (wanted) => {
        const found = part('compositions').find(({ id, name }) => id === wanted || name === wanted) ?? {}
        const inside = found.layers ?? []
        return {
          width: found.width || 1920,
          height: found.height || 1080,
          duration: found.duration || 10,
          numLayers: inside.length,
          layer: (name) => {
            const index = find(inside, name)
            const { props = {}, name: label, title } = inside[index] ?? {}
            // Layers of another composition show their stored values only, so keyframes there
            // don't move them. A layer that isn't found has index −1 and default values.
            const still = (value) => ({ value })
            return {
              name: label ?? title ?? '',
              index,
              transform: {
                position: still([props.posX || 0, props.posY || 0]),
                rotation: still(props.rotation || 0),
                scale: still([props.scaleX ?? props.scale ?? 100, props.scaleY ?? props.scale ?? 100]),
                opacity: still(props.opacity ?? 100),
              },
            }
          },
        }
      },
      marker: counted(markers, (entry) => ({
        comment: entry?.label ?? '',
        value: entry?.label ?? '',
        duration: entry?.duration ?? 0,
      })),
      key,
      nearestKey,
      valueAtTime: valueAt,
      velocityAtTime,
      speed: (time = t) => abs(velocityAtTime(time)),
      smooth,
      posterizeTime: (fps) => {
        // Rounds the time down to the start of its step: at 1 step a second, 0.5 s becomes 0. If
        // the input says inSteps, the name time is replaced as well, so the lines that follow in
        // the code compute with the held time.
        const held = floor(t * fps) / fps
        if (input.inSteps) locals.time = held
        return held
      },
      timeToFrames: (time = t, fps = 30) => floor(time * fps),
      framesToTime: (frames, fps = 30) => frames / fps,
      wiggle: (freq, amp, octaves = 1, ampMult = 0.5, time = t) =>
        octaveSum(freq, amp, octaves, ampMult, time, 0.01 * v),
      // Repeating needs at least two keyframes. With fewer, loopOut answers the time within the
      // clip's duration and loopIn, below, answers 0.
      loopOut: (type = 'cycle', count = 0) =>
        keyframes().length < 2 ? t % (D || 1) : host('loop', 'loopOut', type, count),
      loopIn: (type = 'cycle', count = 0) =>
        keyframes().length < 2 ? 0 : host('loop', 'loopIn', type, count),
      audioLevel: (channel) => sound().audioLevels[channel] || 0,
      audioFrequency: (bin) => (sound().frequencyData?.[bin] ?? 0) / 255,
      audioBass: () => band(0, 0.15),
      audioMid: () => band(0.15, 0.5),
      audioTreble: () => band(0.5, 1),
      clamp: (x, low, high) => min(max(x, low), high),
      linear: (x, x0, x1, y0, y1) => between(x, x0, x1, y0, y1, (s) => s),
      // The curve s²(3 − 2s) starts and ends at rest: a quarter of the way gives 0.156 instead of
      // 0.25.
      ease: (x, x0, x1, y0, y1) => between(x, x0, x1, y0, y1, (s) => s * s * (3 - 2 * s)),
      random,
      seedRandom,
      // Turns two even draws into one from a bell curve. A draw of exactly 0 is replaced, because
      // its logarithm would be infinite.
      gaussRandom: (mean = 0, deviation = 1) =>
        mean + deviation * sqrt(-2 * log(random() || 1e-10)) * cos(2 * PI * random()),
      degreesToRadians: (degrees) => (degrees * PI) / 180,
      radiansToDegrees: (radians) => (radians * 180) / PI,
      length: norm,
      // A vector without length has no direction and comes back as it is, which avoids dividing by
      // 0.
      normalize: (vector) => {
        const size = norm(vector)
        return size ? list(vector).map((c) => c / size) : vector
      },
      dot: (a, b) => list(a).reduce((sum, c, i) => sum + c * (b[i] || 0), 0),
      cross: ([ax = 0, ay = 0, az = 0], [bx = 0, by = 0, bz = 0]) => [
        ay * bz - az * by,
        az * bx - ax * bz,
        ax * by - ay * bx,
      ],
      // Answers degrees around x and y and no roll. Looking from the origin to [1, 0, 1] gives a
      // turn of 45 around y.
      lookAt: (from, to) => {
        const [dx, dy, dz] = [0, 1, 2].map((i) => (to[i] || 0) - (from[i] || 0))
        const degrees = 180 / PI
        return [-atan2(dy, sqrt(dx ** 2 + dz ** 2)) * degrees, atan2(dx, dz) * degrees, 0]
      },
      createPath: (points, inTangents, outTangents, isClosed = false) => ({
        points,
        inTangents: inTangents ?? points.map(() => [0, 0]),
        outTangents: outTangents ?? points.map(() => [0, 0]),
        isClosed,
      }),
      toWorld,
      toComp: toWorld,
      fromWorld,
      fromComp: fromWorld,
      // Only two plain numbers of each argument go into the text, so stringify never walks through
      // a list that the code has built, however deeply nested.
      sampleImage: (point, radius = [0.5, 0.5]) => {
        const numbers = (pair) => pair && [Number(pair[0]), Number(pair[1])]
        return parse(host('sampleImage', stringify([numbers(point) ?? null, numbers(radius)])))
      },
    }
    // Parameters become names of their own, such as strength, unless a built-in name is already
    // taken.
    for (const [name, given] of Object.entries(part('params')))
      if (!(name in known) && !(name in asked)) known[name] = given
    // Nothing but these names can be seen, and assigning makes a name of this one run.
    return new View(known, {
      // Claiming every name makes each lookup end here rather than in the scope outside, where the
      // names of this script would be found.
      has: () => true,
      get: (_, name) => {
        // A with statement asks for this symbol to learn which names to skip; undefined means
        // none.
        if (name === Symbol.unscopables) return undefined
        if (name in locals) return locals[name]
        if (Object.hasOwn(known, name)) return known[name]
        if (Object.hasOwn(asked, name)) return asked[name]()
        // An unknown name must fail here, since has has already promised that it exists.
        throw new ReferenceError(`${String(name)} is not defined`)
      },
      // Assigning never changes the given names themselves; the new value only hides them.
      set: (_, name, value) => {
        locals[name] = value
        return true
      },
    })
  }

  // Built-in functions can't be interrupted, so together they get no more work than takes a moment.
  const guard = (type, name, workOf) => {
    const native = type.prototype[name]
    // The work is added up before the native function starts, as nothing can stop it afterwards.
    // The negated comparison also refuses a sum that is not a number.
    type.prototype[name] = function (...args) {
      work += workOf(this, args)
      if (!(work <= MOST_WORK)) throw new RangeError('Die Expression rechnet zu lange')
      return Reflect.apply(native, this, args)
    }
  }
  const lengthOf = (value) => (Array.isArray(value) ? value.length : 0)
  const workOnList = (list, args) => {
    // Anything else may be as long as it says.
    let sum = Array.isArray(list) ? list.length : Number.POSITIVE_INFINITY
    // A counting loop on purpose: for...of and reduce go through list functions that are guarded
    // with this very count, and would call it again without end.
    for (let i = 0; i < args.length; i++) sum += lengthOf(args[i])
    return sum
  }
  for (const name of Reflect.ownKeys(Array.prototype))
    if (name !== 'constructor' && typeof Array.prototype[name] === 'function') guard(Array, name, workOnList)
  // Other objects may say that they are lists, of any length.
  const { concat } = Array.prototype
  // Anything that isn't a real list is wrapped in one and so added as a single entry, whatever
  // length it claims. The function called inside is the guarded one, so its work still counts.
  Array.prototype.concat = function (...args) {
    return Reflect.apply(
      concat,
      this,
      args.map((arg) => (Array.isArray(arg) ? arg : [arg])),
    )
  }
  // Code that is put together while it runs could count in numbers that nobody has looked for, and patterns be of any length.
  for (const made of [() => {}, function* () {}, async () => {}, async function* () {}, /a/])
    Reflect.deleteProperty(Object.getPrototypeOf(made), 'constructor')
  // These go on for as long as a list says that it is; no code of a clip needs them.
  Reflect.deleteProperty(String, 'raw')
  Reflect.deleteProperty(Object.getPrototypeOf(Object.getPrototypeOf([].values())), 'drop')
  // Written as ordinary code, so it can be interrupted between entries, and for...of passes the
  // guard with the length of each list. [[1, [2]], 3] with depth 1 gives [1, [2], 3].
  Array.prototype.flat = function (depth = 1) {
    const all = []
    for (const entry of this)
      if (depth >= 1 && Array.isArray(entry)) for (const inner of entry.flat(depth - 1)) all.push(inner)
      else all.push(entry)
    return all
  }
  // Flattens one level only: [1, 2] changed to [x, [x]] gives four entries, two of them still
  // lists.
  Array.prototype.flatMap = function (change) {
    const changed = this.map(change)
    return changed.flat()
  }
  const { prototype: ofPattern } = RegExp
  Reflect.deleteProperty(ofPattern, 'compile')
  // Patterns can be interrupted; other objects may become a text of any length.
  const textLength = (value) => {
    if (typeof value === 'string') return value.length
    if ((typeof value !== 'object' && typeof value !== 'function') || !value) return 1
    // An untouched pattern has lastIndex as its only own key and counts as 1. With further keys or
    // another prototype, its conversion to text could be replaced, so it counts as endless and the
    // guard refuses it.
    const isPattern = Reflect.getPrototypeOf(value) === ofPattern && Reflect.ownKeys(value).length === 1
    return isPattern ? 1 : Number.POSITIVE_INFINITY
  }
  // A search may compare each letter of one text with each of the other, hence the product: 4
  // million times 2 million is far above the limit, while short texts hardly count.
  const workOnText = (text, [wanted]) => textLength(text) * textLength(wanted)
  for (const name of ['indexOf', 'lastIndexOf', 'includes', 'split', 'replace', 'replaceAll'])
    guard(String, name, workOnText)
  // A text becomes a pattern there, and one with many choices takes as long as their square.
  for (const name of ['match', 'matchAll', 'search'])
    guard(String, name, (_, [wanted]) => textLength(wanted) ** 2)
  // The count looks at the object the method is called on, so a plain pattern costs 1 and anything
  // posing as one is refused.
  for (const name of [Symbol.matchAll, Symbol.split]) guard(RegExp, name, textLength)
  // Accents are put in order one by one.
  for (const name of ['normalize', 'localeCompare'])
    guard(String, name, (text, [other]) => (textLength(text) + textLength(other)) ** 2)

  // Code can reach the built-in types by way of its own values; what it changed there, the next code would meet.
  const frozen = new Set()
  // Goes through prototypes, values, getters and setters. Remembering what was visited ends the
  // circles, such as a constructor and its prototype naming each other.
  const freeze = (value) => {
    if ((typeof value !== 'object' && typeof value !== 'function') || !value || frozen.has(value)) return
    frozen.add(value)
    freeze(Object.getPrototypeOf(value))
    for (const key of Reflect.ownKeys(value)) {
      // Reading the descriptor instead of the property keeps getters from being called on the way.
      const { value: own, get, set } = Object.getOwnPropertyDescriptor(value, key)
      for (const part of [own, get, set]) freeze(part)
    }
    Object.freeze(value)
  }
  // Only what is used here by name stays: JSON, Set and others have functions that may work for ever.
  const ERRORS = ['Error', 'RangeError', 'ReferenceError']
  const NAMED = ['Array', 'Math', 'Number', 'Object', 'Reflect', 'String', 'Symbol', ...ERRORS]
  const global = globalThis
  // Collected before the names are deleted, because types whose names go can still be reached
  // through values and must be frozen too.
  const globals = Reflect.ownKeys(global).map((name) => global[name])
  for (const name of Reflect.ownKeys(global)) if (!NAMED.includes(name)) Reflect.deleteProperty(global, name)
  // The last entries have no global name. They stand for the kinds of functions and iterators that
  // code can only reach through a value.
  for (const root of [
    global,
    ...globals,
    function* () {},
    async () => {},
    async function* () {},
    [].values(),
    ''.matchAll(/a/g),
  ])
    freeze(root)

  /** More than any picture has room for. */
  const LONGEST_TEXT = 10_000
  // Cuts results and error messages alike, so no more than 10,000 letters of a text leave the
  // interpreter.
  const shortened = (value) => String(value).slice(0, LONGEST_TEXT)
  // Anything else may take for ever to write down, and so may what is thrown.
  const plain = (value) =>
    typeof value === 'number' ? value : typeof value === 'string' ? shortened(value) : null
  const isPoint = (value) => typeof value === 'object' && value !== null && 'x' in value
  // A point answers y for properties whose name ends in Y, and x for all others, scale included.
  const sideOf = ({ x, y }, { property }) => (String(property).endsWith('Y') ? y : x)
  return (body, input) => {
    try {
      // The scope is made anew for each call, so the names one code has assigned are gone for the
      // next.
      const result = body(makeScope(input))
      // Of a list only the first two entries go out, each as a number, a text or null.
      if (Array.isArray(result)) return [plain(result[0]), plain(result[1])]
      return plain(isPoint(result) ? sideOf(result, input) : result)
    } catch (error) {
      // Code may throw anything, even undefined. Only a shortened text of it is passed on, in a
      // new error that holds no object of the code.
      throw new Error(shortened(error?.message ?? error))
    }
  }
})()
