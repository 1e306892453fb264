/** The environment that makes a client load the simulated devices, which lie in its snapshot beside it. */
export const simulatedDevices = () => ({
  LUMORA_PEN_SDK: 'out/pens/main.js',
  LUMORA_CLICKER_TOOL: 'out/clicker/main.js',
})
