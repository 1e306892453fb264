import { createVNode, render } from 'vue'
import PictureViewer from './picture-viewer.vue'

/** Shows a picture in the window's zoom viewer, growing out of the thumbnail if one is given. */
export function openPicture(src: string, thumbnail?: Element): void {
  if (document.querySelector('.J_pswp')) return
  const host = document.body.appendChild(document.createElement('div'))
  function onClose(): void {
    render(null, host)
    host.remove()
  }
  render(createVNode(PictureViewer, { src, from: thumbnail?.getBoundingClientRect(), onClose }), host)
}
