export * from './action-input';
