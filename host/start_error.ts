/** A start that can't succeed here: the person reads its message as it is. */
export class StartError extends Error {}
