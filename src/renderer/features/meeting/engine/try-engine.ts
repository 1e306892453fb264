/** Runs a step that calls the engine. A failure ends the step and is logged under its name. */
export async function tryEngine(name: string, step: () => unknown): Promise<void> {
  try {
    await step()
  } catch (error) {
    console.error(`[${name}] exception:%s`, error instanceof Error ? error.message : error)
  }
}
