/**
 * How a tool says no by itself. Its words are read as they stand, so they may name what the person calls "Stripe"; what a
 * server said never comes in here.
 */
export class ToolRefusal extends Error {}
