/** What is left of each side at a pan from -1 (left) to 1 (right). Neither is added to the other: that would be louder. */
export const BALANCE = {
  left: (pan: number) => Math.cos((Math.max(0, pan) * Math.PI) / 2),
  right: (pan: number) => Math.cos((Math.max(0, -pan) * Math.PI) / 2),
}

/** The two sides of a sound, each with a gain of its own. */
export class Balance {
  readonly input: GainNode
  readonly left: GainNode
  readonly right: GainNode
  readonly output: ChannelMergerNode

  constructor(context: BaseAudioContext) {
    // The one channel of a mono element is heard on both sides.
    this.input = new GainNode(context, { channelCount: 2, channelCountMode: 'explicit' })
    const apart = new ChannelSplitterNode(context, { numberOfOutputs: 2 })
    this.output = new ChannelMergerNode(context, { numberOfInputs: 2 })
    this.input.connect(apart)
    const [left, right] = [0, 1].map((side) => {
      const gain = new GainNode(context)
      apart.connect(gain, side).connect(this.output, 0, side)
      return gain
    })
    this.left = left!
    this.right = right!
  }
}
