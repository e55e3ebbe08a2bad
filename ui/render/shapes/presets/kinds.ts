/**
 * Shape records for the presets; a circle is an ellipse with two equal radii.
 */
export const rectangle = (width: number, height: number, roundness = 0) => ({
  shapeType: 'rectangle',
  width,
  height,
  roundness,
})

export const circle = (radius: number) => ({ shapeType: 'ellipse', radiusX: radius, radiusY: radius })

export const drawn = (pathData: string) => ({ shapeType: 'path', pathData })
