export * from './action-input';
export * from './dispatch';
