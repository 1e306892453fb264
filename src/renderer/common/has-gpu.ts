/** WebGL in software takes many seconds to compile a model's shaders. */
export function hasGpu(): boolean {
  const gl = new OffscreenCanvas(1, 1).getContext('webgl2')
  const info = gl?.getExtension('WEBGL_debug_renderer_info')
  if (!gl || !info) return false
  return !/SwiftShader|llvmpipe|Basic Render/.test(String(gl.getParameter(info.UNMASKED_RENDERER_WEBGL)))
}
