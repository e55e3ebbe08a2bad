/** Rows of red, green and blue, for linear light. */
export const MATRICES: Record<string, number[]> = {
  'wide>narrow': [1.6605, -0.5877, -0.0728, -0.1246, 1.133, -0.0084, -0.0182, -0.1006, 1.1187],
  'narrow>wide': [0.6274, 0.3293, 0.0433, 0.0691, 0.9195, 0.0114, 0.0164, 0.088, 0.8956],
  'aces>narrow': [1.7051, -0.6218, -0.0833, -0.1302, 1.1408, -0.0106, -0.024, -0.1286, 1.1526],
  'narrow>aces': [0.6131, 0.3395, 0.0474, 0.0701, 0.9164, 0.0135, 0.0206, 0.1096, 0.8698],
}

/**
 * Each value is a whole GLSL statement that overwrites a variable c. Reinhard takes 1 to 0.5 and 3
 * to 0.75; the filmic quotient tends to 2.51 / 2.43, slightly above 1, hence its clamp.
 */
export const TONE_MAPS: Readonly<Record<string, string>> = {
  'aces-filmic': 'c = clamp(c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14), 0.0, 1.0);',
  reinhard: 'c = c / (c + 1.0);',
}
