/**
 * A picture with what effects act on: skin, sky, fine texture, hard edges, text, a green screen, greys from black to
 * white, and a cut-out with a soft edge.
 */
export function testPicture(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  // The hint suits a canvas whose pixels are read back again and again.
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  // Everything below is laid out on 960×540 units and stretched to the size asked for, so this
  // must come before any drawing.
  context.scale(width / 960, height / 540)
  drawLandscape(context)
  drawPerson(context)
  drawGreenScreen(context)
  // Ten patches from 0 to 9 · 28.3 = 254.7, nearly full white.
  for (let i = 0; i < 10; i++) {
    context.fillStyle = `rgb(${i * 28.3} ${i * 28.3} ${i * 28.3})`
    context.fillRect(20 + i * 30, 490, 30, 30)
  }
  context.fillStyle = '#fff'
  context.font = 'bold 56px sans-serif'
  context.fillText('Zerquill', 24, 74)
  // Has to be last: it erases what is already there and leaves the context in erasing mode.
  cutOut(context)
  return canvas
}

function drawLandscape(context: CanvasRenderingContext2D) {
  const sky = context.createLinearGradient(0, 0, 0, 330)
  for (const [at, colour] of [
    [0, '#1d4f91'],
    [0.6, '#8fb9dd'],
    [1, '#f6d3a2'],
  ] as const)
    sky.addColorStop(at, colour)
  context.fillStyle = sky
  context.fillRect(0, 0, 960, 540)
  context.fillStyle = '#fff4cf'
  disc(context, 330, 150, 34)
  // From the farthest ridge to the nearest, each covering the one before. The height also shifts
  // the wave, so the ridges don't run parallel.
  for (const [height, colour, wave] of [
    [300, '#5d7187', 0.011],
    [345, '#3f5a4a', 0.017],
    [400, '#57702f', 0.009],
  ] as const) {
    context.fillStyle = colour
    context.beginPath()
    context.moveTo(0, 540)
    for (let x = 0; x <= 960; x += 6)
      context.lineTo(x, height - 40 * Math.sin(x * wave + height) - 14 * Math.sin(x * wave * 3.7))
    context.lineTo(960, 540)
    context.fill()
  }
  // Grass gives blurs and sharpening something fine to work on.
  for (let i = 0; i < 5000; i++) {
    // Remainders of uneven steps scatter the blades without chance, so each run gives the same
    // picture.
    const x = (i * 197.3) % 960
    const y = 420 + ((i * 61.7) % 120)
    context.fillStyle = i % 3 ? '#6d8a36' : '#2f4218'
    context.fillRect(x, y, 1.5, 7)
  }
}

function drawPerson(context: CanvasRenderingContext2D) {
  context.fillStyle = '#b3262e'
  context.beginPath()
  // An angle of 7 is more than a full turn of 2π, which closes the shape.
  context.ellipse(520, 520, 130, 150, 0, 0, 7)
  context.fill()
  const skin = context.createRadialGradient(500, 250, 10, 520, 280, 100)
  skin.addColorStop(0, '#f3c9a5')
  skin.addColorStop(1, '#b97b56')
  context.fillStyle = '#3a2417'
  // Drawn before the face, which covers all but a rim of it.
  disc(context, 520, 250, 92)
  context.fillStyle = skin
  context.beginPath()
  context.ellipse(520, 282, 68, 88, 0, 0, 7)
  context.fill()
  for (const x of [494, 546]) {
    context.fillStyle = '#fff'
    disc(context, x, 272, 11)
    context.fillStyle = '#2b4a6b'
    disc(context, x, 272, 6)
  }
  context.strokeStyle = '#8c3330'
  context.lineWidth = 5
  context.beginPath()
  context.arc(520, 312, 24, 0.4, 2.7)
  context.stroke()
}

function drawGreenScreen(context: CanvasRenderingContext2D) {
  context.fillStyle = '#14b33c'
  context.fillRect(690, 60, 230, 200)
  context.fillStyle = '#e8a33d'
  disc(context, 805, 160, 60)
}

function cutOut(context: CanvasRenderingContext2D) {
  // Just the alpha counts here: everything goes within 40 of the middle, fading to nothing at 75,
  // which the rectangle below fully contains.
  const hole = context.createRadialGradient(860, 440, 40, 860, 440, 75)
  hole.addColorStop(0, '#000f')
  hole.addColorStop(1, '#0000')
  context.globalCompositeOperation = 'destination-out'
  context.fillStyle = hole
  context.fillRect(780, 360, 180, 180)
}

function disc(context: CanvasRenderingContext2D, x: number, y: number, radius: number) {
  // Without a new path, earlier shapes would be filled again in the present colour.
  context.beginPath()
  context.arc(x, y, radius, 0, 7)
  context.fill()
}
