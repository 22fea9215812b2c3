import { pickPhoto } from '../../../platform/pickers'

/** What is seen right now, such as a meter or a damage; nothing when the camera was left. */
export const captureCameraPhotoBytes = () => pickPhoto('camera', { maxWidth: 1280, quality: 80 })
