/** Of everybody in the sample store. It guards nothing, and the sign-in there says it. */
export const samplePin = '1234'
