export * from './SignInPage.tsx';
